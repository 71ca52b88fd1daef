import type { EndpointOptions } from '../platform/ddp/endpoint.server';

/** Everything that clients may ask of the server: the tables of all subjects. */
export const { methods, publications }: EndpointOptions = {
  methods: [],
  publications: [],
};
