import { setTimeout as pause } from 'node:timers/promises';
import { WireClient } from '../test/wire';

/**
 * Another client's calls while something is measured: one after the other, until the returned function is called, which
 * gives the milliseconds of the slowest.
 */
export function callMeanwhile(url: string, method: string, ...params: unknown[]): () => Promise<number> {
  let ended = false;
  const calling = (async () => {
    const client = await WireClient.connect(url);
    let slowest = 0;
    while (!ended) {
      const start = performance.now();
      await client.call(method, ...params);
      slowest = Math.max(slowest, performance.now() - start);
      client.messages.length = 0;
      await pause(20);
    }
    client.socket.close();
    return slowest;
  })();
  return () => {
    ended = true;
    return calling;
  };
}
