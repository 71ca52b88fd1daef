import type { FormEvent, ReactNode } from 'react';
import { Logo } from '../../ui/logo';
import './sign-in-page.css';

/** The plain pages around accounts: the logo, and below it one column. With `onSubmit` the column is a form. */
export function SignInPage({ children, onSubmit }: { children: ReactNode; onSubmit?: () => unknown }) {
  const submit = (event: FormEvent) => {
    event.preventDefault();
    onSubmit?.();
  };
  return (
    <main className="sign-in-page">
      <Logo />
      {onSubmit ? (
        <form className="sign-in-page__column" onSubmit={submit} noValidate>
          {children}
        </form>
      ) : (
        <div className="sign-in-page__column">{children}</div>
      )}
    </main>
  );
}

/** A text in the accent colour that does something. */
export const TextLink = ({ children, onTouchTap }: { children: ReactNode; onTouchTap: () => void }) => (
  <button type="button" className="text-link" onClick={onTouchTap}>
    {children}
  </button>
);
