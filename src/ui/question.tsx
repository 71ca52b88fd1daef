import { type ReactNode, useEffect, useRef, useState } from 'react';
import { ChoiceDialog } from './dialog';
import { notify } from './notice';

interface Question {
  title: string;
  text: string;
  /** What the buttons say, besides "Cancel". The last one goes on with what was begun. */
  choices: readonly string[];
  /** Told to whoever has left the screen, before or while it is asked, such as "The player was not added." */
  undone: string;
}

type Ask = <Choice extends string>(question: Question & { choices: readonly Choice[] }) => Promise<Choice | undefined>;

/**
 * Asks in the middle of some work how it is to go on: the answer is what somebody has tapped, and nothing for "Cancel". The
 * dialog belongs into the screen, and goes with it.
 */
export function useQuestion(): [ask: Ask, dialog: ReactNode] {
  const [asked, setAsked] = useState<Question & { answer: (place: number) => void }>();
  const isLeft = useRef(false);
  useEffect(() => {
    isLeft.current = false;
    return () => {
      isLeft.current = true;
    };
  }, []);
  // Whoever leaves the screen has answered too: the work would wait for ever.
  useEffect(() => () => asked?.answer(-1), [asked]);
  const ask: Ask = async ({ choices, ...question }) => {
    const place = await new Promise<number>((answer) => {
      if (isLeft.current) answer(-1);
      else setAsked({ ...question, choices, answer });
    });
    if (isLeft.current) notify(`${question.undone} ${question.text}`, { duration: null });
    setAsked(undefined);
    return choices[place];
  };
  if (!asked) return [ask, null];
  const { title, text, choices, answer } = asked;
  const dialog = (
    <ChoiceDialog open title={title} choices={choices} cancel={() => answer(-1)} choose={answer}>
      {text}
    </ChoiceDialog>
  );
  return [ask, dialog];
}
