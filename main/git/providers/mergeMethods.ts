import type { MergeMethod } from '../../../common/git/providers.ts';

/** What the person chose last, where the repository still allows it. */
export const offerMergeMethods = (
  enabledMergeMethods: readonly MergeMethod[],
  recent: MergeMethod | undefined,
): { readonly enabledMergeMethods: readonly MergeMethod[]; readonly defaultMergeMethod?: MergeMethod } => {
  const defaultMergeMethod = enabledMergeMethods.find((method) => method === recent) ?? enabledMergeMethods[0];
  return { enabledMergeMethods, ...(defaultMergeMethod && { defaultMergeMethod }) };
};

/** What a provider's word for a way to merge stands for. Of two names for one way, the last in the table. */
export const findMergeMethod = (
  words: Readonly<Partial<Record<MergeMethod, string>>>,
  wanted: string | undefined,
): MergeMethod | undefined => (Object.keys(words) as MergeMethod[]).findLast((method) => words[method] === wanted);
