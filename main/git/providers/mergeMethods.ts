import type { MergeMethod } from '../../../common/git/providers.ts';

/** Returns the allowed methods, with the one that the person chose last as the default if it is still allowed. */
export const offerMergeMethods = (
  enabledMergeMethods: readonly MergeMethod[],
  recent: MergeMethod | undefined,
): { readonly enabledMergeMethods: readonly MergeMethod[]; readonly defaultMergeMethod?: MergeMethod } => {
  const defaultMergeMethod = enabledMergeMethods.find((method) => method === recent) ?? enabledMergeMethods[0];
  return { enabledMergeMethods, ...(defaultMergeMethod && { defaultMergeMethod }) };
};

/**
 * Finds the method for a provider's name. If several names stand for the same method, the last one in the table is
 * used.
 */
export const findMergeMethod = (
  words: Readonly<Partial<Record<MergeMethod, string>>>,
  wanted: string | undefined,
): MergeMethod | undefined => (Object.keys(words) as MergeMethod[]).findLast((method) => words[method] === wanted);
