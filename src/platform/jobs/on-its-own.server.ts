import { AsyncLocalStorage } from 'node:async_hooks';
import { asCall, Call } from '../store/calls.server';

const forNobody = AsyncLocalStorage.snapshot();

/**
 * Runs work for nobody. Without this a job would act for whoever was calling when its timer was set. What people wait for goes
 * before it.
 */
export const onItsOwn = <A extends unknown[], R>(work: (...args: A) => R, ...args: A): R =>
  forNobody(() => asCall(new Call(), () => work(...args)));
