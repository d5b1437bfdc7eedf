// What dbt is told of columns and keys. Each method may be left out.

const sized = new Set(['char', 'varchar', 'nchar', 'nvarchar', 'binary', 'varbinary']);

const isKey = (keyword) => (column) => column[keyword] === true;

const listKeys = ({ properties = {} }, keyword) =>
  Object.entries(properties)
    .filter(([, column]) => isKey(keyword)(column))
    .map(([name]) => name);

module.exports = {
  decorateType: ({ type, columnDefinition: { length, hasMaxLength, precision, scale } }) => {
    if (sized.has(type)) return hasMaxLength ? `${type}(max)` : length ? `${type}(${length})` : type;
    if (type === 'decimal' && precision) return `decimal(${precision},${scale || 0})`;
    return type;
  },

  getColumnConstraints: ({ columnDefinition, jsonSchema }) => [
    ...(columnDefinition.nullable ? [] : [{ type: 'not_null' }]),
    ...(isKey('primaryKey')(jsonSchema) ? [{ type: 'primary_key' }] : []),
    ...(isKey('unique')(jsonSchema) ? [{ type: 'unique' }] : []),
  ],

  getCompositeKeyConstraints: ({ jsonSchema }) =>
    [
      { type: 'primary_key', columns: listKeys(jsonSchema, 'compositePrimaryKey') },
      { type: 'unique', columns: listKeys(jsonSchema, 'compositeUniqueKey') },
    ].filter(({ columns }) => columns.length > 0),
};
