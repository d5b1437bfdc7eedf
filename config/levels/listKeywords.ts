/** What the lists of an entity or a view are for, and the keywords under which targets keep them. The usual one first. */
export const listKeywords = {
  indexes: ['Indxs', 'indexes', 'indxs', 'SecIndxs', 'index'],
  checks: ['chkConstr', 'checkConstraints'],
  primaryKeys: ['primaryKey'],
  uniqueKeys: ['uniqueKey'],
} as const satisfies Readonly<Record<string, readonly string[]>>;
