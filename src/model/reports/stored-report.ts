import type { Doc } from '../../platform/store/documents';

/** What every stored report tells beside its figures. */
export interface StoredReport extends Doc {
  /** Those of earlier versions don't tell. */
  builtAt?: Date;
}
