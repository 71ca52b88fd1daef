import { AsyncLocalStorage } from 'node:async_hooks';

/** Runs work for nobody. Without this a job would act for whoever was calling when its timer was set. */
export const onItsOwn = AsyncLocalStorage.snapshot();
