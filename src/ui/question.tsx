import Button from '@mui/material/Button';
import DialogActions from '@mui/material/DialogActions';
import DialogContent from '@mui/material/DialogContent';
import DialogContentText from '@mui/material/DialogContentText';
import DialogTitle from '@mui/material/DialogTitle';
import { type ReactNode, useId, useState } from 'react';
import { Dialog } from './dialog';

interface Question {
  title: string;
  text: string;
  /** What the buttons say, besides "Cancel". The last one goes on with what was begun. */
  choices: readonly string[];
}

type Ask = <Choice extends string>(question: Question & { choices: readonly Choice[] }) => Promise<Choice | undefined>;

/**
 * Asks in the middle of some work how it is to go on: the answer is what somebody has tapped, and nothing for "Cancel". The
 * dialog belongs into the screen, and goes with it.
 */
export function useQuestion(): [ask: Ask, dialog: ReactNode] {
  const body = useId();
  const [asked, setAsked] = useState<Question & { answer: (place: number) => void }>();
  const ask: Ask = async ({ choices, ...question }) => {
    const place = await new Promise<number>((answer) => setAsked({ ...question, choices, answer }));
    setAsked(undefined);
    return choices[place];
  };
  if (!asked) return [ask, null];
  const { title, text, choices, answer } = asked;
  const cancel = () => answer(-1);
  const dialog = (
    <Dialog open role="alertdialog" aria-describedby={body} close={cancel}>
      <DialogTitle>{title}</DialogTitle>
      <DialogContent>
        <DialogContentText id={body} sx={{ overflowWrap: 'anywhere' }}>
          {text}
        </DialogContentText>
      </DialogContent>
      <DialogActions sx={{ flexWrap: 'wrap', rowGap: 1 }}>
        <Button onClick={cancel}>Cancel</Button>
        {choices.map((choice, place) => (
          <Button
            key={choice}
            {...(place === choices.length - 1 && { variant: 'contained', color: 'error' })}
            onClick={() => answer(place)}
          >
            {choice}
          </Button>
        ))}
      </DialogActions>
    </Dialog>
  );
  return [ask, dialog];
}
