/**
 * The lists of an entity or a view, by their purpose, with the keywords that targets use for them. The most common one
 * comes first.
 */
export const listKeywords = {
  indexes: ['Indxs', 'indexes', 'indxs', 'SecIndxs', 'index'],
  checks: ['chkConstr', 'checkConstraints'],
  primaryKeys: ['primaryKey'],
  uniqueKeys: ['uniqueKey'],
} as const satisfies Readonly<Record<string, readonly string[]>>;
