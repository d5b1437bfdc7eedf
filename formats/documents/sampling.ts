import { isRecord } from '../../model/objects.ts';

/** How many documents of a source are read. */
export interface RecordSampling {
  readonly active: 'absolute' | 'relative';
  readonly absolute?: { readonly value: number };
  /** In percent. */
  readonly relative?: { readonly value: number };
  readonly maxValue?: number;
}

export const isRecordSampling = (value: unknown): value is RecordSampling =>
  isRecord(value) && (value['active'] === 'absolute' || value['active'] === 'relative');

export const getSampleDocSize = (total: number, { active, absolute, relative, maxValue }: RecordSampling): number => {
  const count =
    active === 'relative' ? Math.ceil((total * (relative?.value ?? 100)) / 100) : (absolute?.value ?? total);

  return Math.min(count, total, maxValue ?? 10_000);
};

/**
 * Creates a function that says for each document in turn whether it belongs to the sample. The chosen ones are spread
 * evenly, since old and new records differ.
 */
export const createSampler = (total: number, size: number): (() => boolean) => {
  let index = 0;

  return () => (index++ * size) % total < size;
};
