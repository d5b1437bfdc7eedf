import type { MergeMethod } from '../../../common/git/providers.ts';

/** What the person chose last, where the repository still allows it. */
export const offerMergeMethods = (
  enabledMergeMethods: readonly MergeMethod[],
  recent: MergeMethod | undefined,
): { readonly enabledMergeMethods: readonly MergeMethod[]; readonly defaultMergeMethod?: MergeMethod } => {
  const defaultMergeMethod = enabledMergeMethods.find((method) => method === recent) ?? enabledMergeMethods[0];
  return { enabledMergeMethods, ...(defaultMergeMethod && { defaultMergeMethod }) };
};
