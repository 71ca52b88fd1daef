import { byteOrderMark } from '../platform/csv';
import { server } from '../platform/server.client';

type Values = Readonly<Record<string, unknown>>;

/** A screen that takes an update, such as a component. */
interface Receiver {
  setState: (update: Values, updated?: () => void) => void;
}

/** One method's answer on its way into a screen. All but `request` return the node itself, so that calls chain. */
export class DataNode {
  /** The last answer, after any transforms. */
  data: unknown = 'not set - call .request()';
  private methodName: string | undefined;
  private asked: Values | undefined;

  constructor(readonly name: string) {}

  source(methodName: string): this {
    if (methodName) this.methodName = methodName;
    return this;
  }

  params(params: Values = {}): this {
    this.asked = { ...params };
    return this;
  }

  /** Fulfilled with the node, or, after a failure, with nothing: the failure goes to `onError`, or to the console. */
  async request(onError?: (node: this, error: unknown) => void): Promise<this | undefined> {
    const { methodName, asked } = this;
    if (!methodName || !asked) throw new Error('unable to request data without source and params set');
    try {
      this.data = await server().call(methodName, asked);
      return this;
    } catch (error) {
      (onError ?? DataUtils.handleDataError)(this, error);
      return undefined;
    }
  }

  inspect(label?: string): this {
    const source = `[DataNode] ${this.name}:`;
    if (label) console.group(label);
    console.group(source);
    console.log({ source, method: this.methodName, params: this.asked, data: this.data });
    console.groupEnd();
    if (label) console.groupEnd();
    return this;
  }

  transform(change?: (data: unknown) => unknown): this {
    if (change) this.data = change(this.data);
    return this;
  }

  /** Hands the screen these keys of the answer, or all with "*", together with the extra ones. */
  updateReceiver(receiver: Receiver, keys?: string | readonly string[], extra?: Values, updated?: () => void): this {
    const data = { ...(this.data as Values) };
    const wanted = keys === '*' ? Object.keys(data) : [keys ?? []].flat();
    receiver.setState({ ...Object.fromEntries(wanted.map((key) => [key, data[key]])), ...extra }, updated);
    return this;
  }
}

export interface Download {
  content?: string;
  filename: string;
  /** Instead of the content. */
  href?: string;
}

/** Saves a table that may be as large as a season: no address would hold it. */
export function saveTable(filename: string, csv: string): void {
  const href = URL.createObjectURL(new Blob([byteOrderMark, csv], { type: 'text/csv' }));
  DataUtils.downloadCSVFile({ filename, href });
  // The browser has begun to read it by then.
  setTimeout(() => URL.revokeObjectURL(href), 60_000);
}

export const DataUtils = {
  data(name: string): DataNode {
    if (!name) throw new Error('You must specify a name parameter for data()');
    return new DataNode(name);
  },

  downloadCSVFile({ content = '', filename, href }: Download, done?: () => void): void {
    const link = document.createElement('a');
    link.download = filename;
    // A hash would end the address, and with it the file.
    link.href = href ?? encodeURI(`data:text/csv;charset=utf-8,${content.replaceAll('#', ' ')}`);
    link.click();
    done?.();
  },

  handleDataError(node: DataNode, error: unknown): void {
    console.error({ error, compositeDataNode: node });
  },
};
