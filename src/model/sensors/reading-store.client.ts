/** The service outside of this system that stores single readings of sensor modules. It speaks GraphQL, for one mutation. */

export interface BiometricReadingInput {
  /** The values of one notification. */
  moduleData: readonly number[];
  moduleTime: Date;
  /** Its address and its name. */
  deviceId: string;
  deviceName: string;
  /** Ids in lower case without dashes. */
  service: string;
  characteristic: string;
  /** The last value of `moduleData`. */
  counter: number;
  /** `moduleTime` in milliseconds. */
  uniqueStoreCounterPrefix: number;
}

interface MutationAnswer {
  data?: { addBiometricReading?: { insertedCount?: number } | null } | null;
}

export const addBiometricReading =
  'mutation addBiometricReading($reading: BiometricReadingInput!) { addBiometricReading(reading: $reading) { insertedCount } }';

interface Mutation {
  mutation: string;
  variables: { reading: BiometricReadingInput };
}

interface ReadingStore {
  /** Fails where the service does. Without a service nothing is sent, and nothing stored. */
  mutate: (asked: Mutation) => Promise<MutationAnswer>;
}

let client: ReadingStore | undefined;

export const DataClient = {
  /** The same one for the whole page. */
  getClient(): ReadingStore {
    client ??= storeAt(import.meta.env.BIOMETRICS_API_URL);
    return client;
  },
};

const storeAt = (host: string | undefined): ReadingStore => ({
  mutate: async ({ mutation: query, variables }) => {
    if (!host) return {};
    const response = await fetch(new URL('/dev/graphql', host), {
      method: 'POST',
      headers: { 'content-type': 'application/json' },
      body: JSON.stringify({ query, variables }),
    });
    const { data, errors } = (await response.json()) as MutationAnswer & { errors?: readonly { message: string }[] };
    if (errors?.[0]) throw new Error(errors[0].message);
    return { data: data ?? null };
  },
});

/** For trying the service from the browser's console. */
export async function testBiometricsApi(): Promise<void> {
  const moduleTime = new Date();
  const reading: BiometricReadingInput = {
    moduleData: [10, 20, 30, 40, 50, 60, 70, 80, 90, 100],
    moduleTime,
    deviceId: 'test-device-id',
    deviceName: 'test-device-name',
    service: 'test-service',
    characteristic: 'test-char',
    counter: 99,
    uniqueStoreCounterPrefix: moduleTime.getTime(),
  };
  try {
    const answer = await DataClient.getClient().mutate({ mutation: addBiometricReading, variables: { reading } });
    const count = answer.data?.addBiometricReading?.insertedCount ?? 0;
    console.log(`addBiometricReading Successfully inserted (${count}) documents`, JSON.stringify(answer));
  } catch (error) {
    console.log('addBiometricReading error', error);
  }
}
