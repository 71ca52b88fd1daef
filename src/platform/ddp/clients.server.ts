import { networkOf } from '../http/networks.server';
import type { Client } from './client.server';

/** What all clients may take of the server together, and those of one network of it. A whole club may share a network. */
export interface SharedLimits {
  /** Bytes kept for all clients. Over it, the network whose clients hold the most loses them, the heaviest first. */
  heldByAll: number;
  linksOfNetwork: number;
  /** Bytes that a network sends at once, and then each second. What comes faster waits where it comes from, except that
   * of clients who send little. */
  sentAtOnce: number;
  sentPerSecond: number;
}

const mega = 1024 * 1024;
export const usualSharedLimits: SharedLimits = {
  heldByAll: 512 * mega,
  linksOfNetwork: 2000,
  sentAtOnce: 10 * mega,
  sentPerSecond: 4 * mega,
};

/** Bytes in a second with which nobody holds up others. */
const little = 10_000;

/** The clients behind one address. */
class Network {
  readonly clients = new Set<Client>();
  /** Bytes that time has not paid for. */
  sent = 0;
}

/** All clients of an endpoint. */
export class Clients {
  private readonly networks = new Map<string, Network>();

  constructor(private readonly limits: SharedLimits) {}

  *[Symbol.iterator](): Generator<Client> {
    for (const { clients } of this.networks.values()) yield* clients;
  }

  /** Whether one more may come from the address. */
  hasRoomFor(address: string): boolean {
    return (this.networks.get(networkOf(address))?.clients.size ?? 0) < this.limits.linksOfNetwork;
  }

  /** Counts the client and what it sends, until the returned function is called. */
  add(client: Client): () => void {
    const name = networkOf(client.address);
    const network = this.networks.get(name) ?? new Network();
    this.networks.set(name, network);
    network.clients.add(client);
    client.onBytes = (bytes, inSecond) => {
      network.sent += bytes;
      if (network.sent > this.limits.sentAtOnce && inSecond > little) client.pause();
    };
    return () => network.clients.delete(client);
  }

  startSecond(): void {
    for (const [name, network] of this.networks) {
      network.sent = Math.max(0, network.sent - this.limits.sentPerSecond);
      for (const client of network.clients) client.startSecond(network.sent <= this.limits.sentAtOnce);
      if (network.clients.size === 0 && network.sent === 0) this.networks.delete(name);
    }
    this.relieve();
  }

  private relieve(): void {
    const loads = [...this.networks.values()].map(({ clients }) => {
      const held = [...clients].map((client) => ({ client, bytes: client.held }));
      return { held, bytes: held.reduce((sum, { bytes }) => sum + bytes, 0) };
    });
    let excess = loads.reduce((sum, { bytes }) => sum + bytes, 0) - this.limits.heldByAll;
    while (excess > 0) {
      const heaviest = loads.reduce((most, load) => (load.bytes > most.bytes ? load : most));
      heaviest.held.sort((a, b) => a.bytes - b.bytes);
      const last = heaviest.held.pop();
      if (!last) return;
      last.client.drop('holds the most while memory is short');
      heaviest.bytes -= last.bytes;
      excess -= last.bytes;
    }
  }
}
