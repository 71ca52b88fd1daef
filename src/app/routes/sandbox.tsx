import { page } from '../../frame/page';
import type { Place, Route } from '../../frame/router';

/** Shows one component alone, while it is being built. None is registered now. */
const show = ({ parameters }: Place) => {
  page.show(
    'Bare',
    <>
      <p>{parameters.component} Not Found</p>
      <pre>{JSON.stringify(parameters, null, 2)}</pre>
    </>,
  );
  return undefined;
};

export const sandboxRoutes: readonly Route[] = [
  { path: '/sandbox/:component/:props', enter: show },
  { path: '/sandbox/:component', enter: show },
];
