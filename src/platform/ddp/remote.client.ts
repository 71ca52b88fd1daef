import type { ParametersOf } from './contract.server';
import type { Link } from './link.client';

/** A server's table of methods as a client calls it: the table is the contract, and only its type crosses over. */
export type Remote<T> = {
  readonly [K in keyof T]: T[K] extends { args: infer S; run: (...args: never) => infer R }
    ? (...args: ParametersOf<S>) => Promise<Awaited<R> | RefusedCall>
    : never;
};

/** A call that the caller may not make returns `undefined`. */
type RefusedCall = undefined;

export function remoteMethods<T>(link: () => Link): Remote<T> {
  return new Proxy({} as Remote<T>, {
    get:
      (_, method) =>
      (...params: unknown[]) =>
        link().call(String(method), ...params),
  });
}
