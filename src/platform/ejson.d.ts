declare module 'ejson' {
  const EJSON: {
    stringify(value: unknown): string;
    parse(text: string): unknown;
    clone<T>(value: T): T;
    equals(a: unknown, b: unknown): boolean;
  };
  export default EJSON;
}
