import type { Id } from './ids.ts';

/** Which property to enter, and which of its rows. A block is one record, so its step needs no id. */
export interface GroupStep {
  readonly key: string;
  readonly id?: Id;
}
