import type { ReactNode } from 'react';
import { BusyForm } from '../../ui/busy-form';
import { useOnce } from '../../ui/kit/once';
import { Logo } from '../../ui/logo';
import './sign-in-page.css';

/** The plain pages around accounts: one card with the logo and a column. With `onSubmit` the column is a form. */
export const SignInPage = ({ children, onSubmit }: { children: ReactNode; onSubmit?: () => unknown }) => (
  <div className="card sign-in-page">
    <Logo />
    {onSubmit ? (
      <BusyForm className="sign-in-page__column" onSubmit={onSubmit}>
        {children}
      </BusyForm>
    ) : (
      <div className="sign-in-page__column">{children}</div>
    )}
  </div>
);

/** A text in the accent colour that does something, once at a time. */
export function TextLink({ children, onTouchTap }: { children: ReactNode; onTouchTap: () => unknown }) {
  const [tap] = useOnce(onTouchTap);
  return (
    <button type="button" className="text-link" onClick={() => tap()}>
      {children}
    </button>
  );
}
