/**
 * Types the default export of `ejson`; parsed values are `unknown`, so callers must narrow them.
 */
declare module 'ejson' {
  const EJSON: {
    stringify(value: unknown): string;
    parse(text: string): unknown;
    toJSONValue(value: unknown): unknown;
    fromJSONValue(value: unknown): unknown;
    clone<T>(value: T): T;
    equals(a: unknown, b: unknown): boolean;
  };
  export default EJSON;
}
