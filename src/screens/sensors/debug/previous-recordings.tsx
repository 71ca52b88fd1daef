/*
 * Starts, stops and downloads recordings of sensor modules. The list comes from the
 * `userRecordings` subscription, and whether a row can be stopped or downloaded hangs on its end
 * time alone. Calls that fail are logged and then count as having no answer, which the callers
 * check before they go on.
 */
import StopIcon from '@mui/icons-material/Stop';
import Button from '@mui/material/Button';
import IconButton from '@mui/material/IconButton';
import TextField from '@mui/material/TextField';
import { observer } from 'mobx-react-lite';
import { useState } from 'react';
import { saveTable } from '../../../frame/data-utils';
import { useSubscriptions } from '../../../frame/subscriptions';
import { gatewayStream } from '../../../model/sensors/gateway-stream.client';
import { RawData, Recording } from '../../../model/sensors/recordings.client';
import type { RecordingDoc } from '../../../model/sensors/sensors';
import { BusyButton } from '../../../ui/busy-button';
import { BusyForm } from '../../../ui/busy-form';
import { Card } from '../../../ui/kit/card';
import { Row } from '../../../ui/kit/rows';
import { DownloadData } from '../download-data';
import { Mark } from '../mark';
import { useAllModules } from './all-modules';
import './debug.css';

const rawData = new RawData();
/**
 * Returns nothing, so a promise that ends in `.catch(logged)` gives undefined after a failure.
 * `start` and `download` rely on that.
 */
const logged = (error: unknown) => console.error(error);

/** Notes of what modules say for a while, which its user gets as a file. */
export const PreviousRecordings = observer(function PreviousRecordings() {
  useAllModules();
  useSubscriptions(['userRecordings']);
  const recordings = Recording.getRecordings();
  return (
    <div className="card-column">
      <Card
        title={
          <>
            New Recording (<Streaming />)
          </>
        }
      >
        <NewRecording />
      </Card>
      {recordings.length > 0 && (
        <section className="card card--flush">
          {recordings.map((recording) => (
            <RecordingRow key={recording._id} recording={recording} />
          ))}
        </section>
      )}
      <section className="card">
        <DownloadData />
      </section>
    </div>
  );
});

/**
 * An observer of its own, so that a change of the stream can redraw this mark without the list.
 */
const Streaming = observer(function Streaming() {
  const isActive = gatewayStream.isActive();
  return <Mark good={isActive}>{isActive ? 'Streaming...' : 'Not Streaming...'}</Mark>;
});

function NewRecording() {
  const [name, setName] = useState('');
  const [duration, setDuration] = useState('');
  const start = async () => {
    // Text that is no number becomes 0, such as "ten". All else goes on as the string that was
    // typed: "30" stays "30", and an empty field stays empty, since `Number('')` is 0 and not NaN.
    const typed = Number.isNaN(Number(duration)) ? 0 : duration;
    // The fields are cleared only after a truthy answer. After a failure they keep what was typed,
    // for another try.
    if (!(await Recording.startNewRecording(name, typed).catch(logged))) return;
    setName('');
    setDuration('');
  };
  // A placeholder goes away as soon as something is typed, so the same words also name the input
  // for screen readers.
  const field = (said: string) => ({ placeholder: said, slotProps: { htmlInput: { 'aria-label': said } } });
  return (
    <BusyForm className="debug__form" onSubmit={start}>
      <TextField {...field('Name')} value={name} onChange={({ target }) => setName(target.value)} />
      <TextField {...field('Seconds')} value={duration} onChange={({ target }) => setDuration(target.value)} />
      <Button type="submit" variant="contained">
        Start Recording
      </Button>
    </BusyForm>
  );
}

function RecordingRow({ recording: { _id, name, endTime } }: { recording: RecordingDoc }) {
  // Without an end time the recording still runs, so the row offers to stop it and not to download
  // it.
  if (!endTime) {
    const stop = () => Recording.stopRecording(_id).catch(logged);
    return (
      <Row
        side={
          <IconButton aria-label={`Stop ${name}`} onClick={stop}>
            <StopIcon />
          </IconButton>
        }
      >
        {name}
      </Row>
    );
  }
  const download = async () => {
    // After a failure `answer` is undefined, and no file is saved.
    const answer = await rawData.exportRecording(_id).catch(logged);
    if (answer) saveTable(`${name}.csv`, answer.csv);
  };
  return (
    <Row>
      {name} -{' '}
      <BusyButton aria-label={`Download ${name}`} run={download}>
        Download
      </BusyButton>
    </Row>
  );
}
