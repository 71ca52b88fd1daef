import { reaction } from 'mobx';
import { account } from '../../../platform/server.client';
import { liveSource } from '../../../ui/charts/live/live-source';
import { SampleWindow } from '../../../ui/charts/live/sample-window';

/** The last accelerations that this device has heard of a module, one every half second since somebody first asked. */
export class AccelerationCourse {
  samples = new SampleWindow(30);
  private count = 0;
  private timer: ReturnType<typeof setInterval> | undefined;

  start(): void {
    this.timer ??= setInterval(() => this.add(liveSource.readings.getAcceleration()), 500);
  }

  /** What is no number counts as 0. */
  add(acceleration: number | null | undefined): void {
    if (acceleration !== null && acceleration !== undefined) this.samples.add(this.count++, acceleration || 0);
  }

  forget(): void {
    this.samples = new SampleWindow(30);
  }
}

export const accelerationCourse = new AccelerationCourse();

reaction(
  () => account.userId,
  () => accelerationCourse.forget(),
);
