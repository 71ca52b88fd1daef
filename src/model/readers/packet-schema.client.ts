import type { PacketSchemaFieldRecord } from '../packets/transmitter-schema';
import { type GatewayServer, gatewayServer } from './gateway-server.client';

/** Milliseconds for which an answer is new enough. */
const freshFor = 60_000;

/** How the bytes of a packet are to be read, as the server says it. One answer serves all transmitters. */
export class PacketSchema {
  /** None before the first answer. */
  fields: readonly PacketSchemaFieldRecord[] | undefined;
  private asking: Promise<void> | undefined;
  private answeredAt = Number.NEGATIVE_INFINITY;

  constructor(private readonly server: GatewayServer = gatewayServer) {}

  /** Asks again, unless the answer is new. Only for the first one there is something to wait for. */
  async renew(): Promise<void> {
    if (Date.now() - this.answeredAt < freshFor) return;
    this.asking ??= this.ask().finally(() => {
      this.asking = undefined;
    });
    if (!this.fields) await this.asking;
  }

  private async ask(): Promise<void> {
    try {
      const fields = await this.server.getCurrentSchema({ version: 1 });
      if (!fields?.length) return;
      this.fields = fields;
      this.answeredAt = Date.now();
    } catch (error) {
      console.error(error);
    }
  }
}

export const packetSchema = new PacketSchema();
