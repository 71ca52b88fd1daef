/*
 * Three tables for operators: the devices of each organisation, the packets of all devices by day,
 * and the packets of a single device by day. Each hands its server call to Counted, which loads
 * the rows, covers the failed and the empty case, and passes the rows on to be drawn. A touch on a
 * device in the first table leads to the path for that device.
 */
import type { ReactNode } from 'react';
import { router } from '../../../frame/navigation';
import type { organisationDeviceMethods } from '../../../model/biometrics/organisation-devices.server';
import type { playerBiometricsMethods } from '../../../model/biometrics/player-biometrics.server';
import { remote } from '../../../platform/server.client';
import type { PlainDate } from '../../../platform/time/calendar';
import { saidTime } from '../../../platform/time/said-time';
import { LoadedView, useLoaded } from '../../../ui/kit/loaded';
import { Lines, PlainTable } from '../../../ui/kit/plain-table';
import { SectionBar } from '../../../ui/kit/rows';
import { Empty } from '../../../ui/kit/states';
import { viewerZone } from '../../../ui/zones';

/** For operators: the sensors of all organisations, and how much they have sent. */

const server = remote<typeof organisationDeviceMethods & typeof playerBiometricsMethods>();

/**
 * Writes the parts as they are, without leading zeros. The result is both the shown text and part
 * of a row's id.
 */
const dateText = ({ month, day, year }: PlainDate) => `${month}/${day}/${year}`;

/** Whoever is no operator gets nothing. */
function Counted<Row>({ ask, subject, children }: CountedInputs<Row>) {
  // A server answer of undefined becomes an empty list, so a caller without the right sees the
  // same words as an operator without devices. The failure text is left for a call that fails. ask
  // is a new function in every render, whereas subject keeps its value for as long as the question
  // is the same.
  const counted = useLoaded(subject, async () => (await ask()) ?? []);
  return (
    <LoadedView of={counted} failure="The devices could not be loaded.">
      {(rows) => (
        <div className="card-column card-column--wide">
          {rows.length > 0 ? children(rows) : <Empty>There are no devices to show.</Empty>}
        </div>
      )}
    </LoadedView>
  );
}

interface CountedInputs<Row> {
  /**
   * The undefined is what the server answers to somebody who is no operator.
   */
  ask: () => Promise<readonly Row[] | undefined>;
  subject: string;
  /**
   * Called only with at least one row, so the tables need no empty case of their own.
   */
  children: (rows: readonly Row[]) => ReactNode;
}

/**
 * The frame that all three tables share: a bar with the title and the content flush beneath it.
 */
const Section = ({ title, children }: { title: ReactNode; children: ReactNode }) => (
  <section className="card card--flush">
    <SectionBar>{title}</SectionBar>
    {children}
  </section>
);

/**
 * Draws one section for each organisation, so an organisation without devices still shows its name
 * above an empty table.
 */
export const ViewAllBiometrics = () => (
  <Counted subject="devices" ask={() => server.getAllOrgBiometricsByDevice()}>
    {(organisations) =>
      organisations.map(({ _id, name, orgDeviceDocs }) => (
        <Section key={_id} title={name}>
          <PlainTable
            columns={['Devices', 'Last Seen', 'Gateway']}
            rows={orgDeviceDocs.map(({ _id: id, transmitterId, lastSeenAt, lastGatewayName }) => ({
              id,
              cells: [
                transmitterId,
                lastSeenAt && saidTime(lastSeenAt, 'MM/DD/YY hh:mm:ss a', viewerZone()),
                lastGatewayName,
              ],
              // The transmitter's id becomes one segment of the path and is read back from there
              // by the screen for a single device.
              onTouchTap: () => router.go(`/admin/viewallbiometrics/${encodeURIComponent(transmitterId)}`),
            }))}
          />
        </Section>
      ))
    }
  </Counted>
);

/**
 * One day has a row for each device that sent something, so the day alone would not be unique. The
 * id therefore joins the date with the transmitter.
 */
export const ViewAllBiometricsByDay = () => (
  <Counted subject="days" ask={() => server.getAllOrgBiometricsByDay()}>
    {(days) => (
      <Section title="Days">
        <PlainTable
          columns={['Date', 'Device', '# Packets']}
          rows={days.map(({ _id, orgName, numPackets }) => ({
            id: `${dateText(_id)} ${_id.transmitterId}`,
            cells: [dateText(_id), <Lines key="device" of={[_id.transmitterId, orgName]} />, numPackets],
          }))}
        />
      </Section>
    )}
  </Counted>
);

/**
 * The transmitter comes from the path and is also the subject, which sets the counts of one device
 * apart from those of another. All rows belong to that device, so here the date alone is enough as
 * an id.
 */
export function ViewAllBiometricsForDevice() {
  const { transmitterId = '' } = router.place.parameters;
  return (
    <Counted subject={transmitterId} ask={() => server.getCountPerDay({ transmitterId })}>
      {(days) => (
        <Section title="# Packets Per Day">
          <PlainTable
            columns={['Date', '# Packets']}
            rows={days.map(({ _id, numPackets }) => ({
              id: dateText(_id),
              cells: [dateText(_id), numPackets],
            }))}
          />
        </Section>
      )}
    </Counted>
  );
}
