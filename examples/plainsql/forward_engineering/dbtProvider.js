// What dbt is told of keys. Each method may be left out. Without `decorateType`, the types are those of the dialect that
// was chosen, as in its scripts.

/** A table may have several keys over more than one column. Each names its columns, as it does in a query. */
const listKeys = (type, keys, keyword, quoteName) =>
  (Array.isArray(keys) ? keys : [])
    .map((key) => ({ type, columns: (key[keyword] || []).map(({ name }) => quoteName(name)) }))
    .filter(({ columns }) => columns.length > 0);

module.exports = {
  getColumnConstraints: ({ columnDefinition, jsonSchema }) => [
    ...(columnDefinition.nullable ? [] : [{ type: 'not_null' }]),
    // Its columns are marked, too, but dbt wants a key in one place.
    ...(jsonSchema.primaryKey === true && !jsonSchema.compositePrimaryKey ? [{ type: 'primary_key' }] : []),
    ...(jsonSchema.unique === true ? [{ type: 'unique' }] : []),
  ],

  getCompositeKeyConstraints: ({ jsonSchema, quoteName }) => [
    ...listKeys('primary_key', jsonSchema.primaryKey, 'compositePrimaryKey', quoteName),
    ...listKeys('unique', jsonSchema.uniqueKey, 'compositeUniqueKey', quoteName),
  ],
};
