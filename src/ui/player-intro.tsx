import type { ReactNode } from 'react';
import './player-intro.css';

interface IntroInputs {
  icon: ReactNode;
  title: string;
  children: ReactNode;
}

/** A page that tells a new player what a part of the app is for. */
export const PlayerIntro = ({ icon, title, children }: IntroInputs) => (
  <div className="player-intro">
    <span>{icon}</span>
    <h1>{title}</h1>
    <p>{children}</p>
  </div>
);
