// What dbt is told of columns and keys. Each method may be left out.

const sized = new Set(['char', 'varchar', 'nchar', 'nvarchar', 'binary', 'varbinary']);

/** Of the columns that stand alone, dbt quotes the names itself. */
const quoteWhereNeeded = (name) => (/^[a-z_]\w*$/i.test(name) ? name : `[${name.replaceAll(']', ']]')}]`);

/** A table may have several keys over more than one column. Each names its columns, as it does in a query. */
const listKeys = (type, keys, keyword) =>
  (Array.isArray(keys) ? keys : [])
    .map((key) => ({ type, columns: (key[keyword] || []).map(({ name }) => quoteWhereNeeded(name)) }))
    .filter(({ columns }) => columns.length > 0);

module.exports = {
  decorateType: ({ type, columnDefinition: { length, hasMaxLength, precision, scale } }) => {
    if (sized.has(type)) return hasMaxLength ? `${type}(max)` : length ? `${type}(${length})` : type;
    if (type === 'decimal' && precision) return `decimal(${precision},${scale || 0})`;
    return type;
  },

  getColumnConstraints: ({ columnDefinition, jsonSchema }) => [
    ...(columnDefinition.nullable ? [] : [{ type: 'not_null' }]),
    // Its columns are marked, too, but dbt wants a key in one place.
    ...(jsonSchema.primaryKey === true && !jsonSchema.compositePrimaryKey ? [{ type: 'primary_key' }] : []),
    ...(jsonSchema.unique === true ? [{ type: 'unique' }] : []),
  ],

  getCompositeKeyConstraints: ({ jsonSchema }) => [
    ...listKeys('primary_key', jsonSchema.primaryKey, 'compositePrimaryKey'),
    ...listKeys('unique', jsonSchema.uniqueKey, 'compositeUniqueKey'),
  ],
};
