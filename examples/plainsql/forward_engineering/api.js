// The format "Starter queries": a SELECT for each table and view. The other formats are DDL, which the application
// writes itself. Each method is called as (data, logger, callback, app), in a process of its own.

const quote = (name) => `[${String(name).replaceAll(']', ']]')}]`;

const comment = (text) => text.replace(/^/gm, '-- ');

const writeQuery = ({ jsonSchema, containerData }, app) => {
  const { assignTemplates, general, mapProperties } = app.require('@quorvelan/ddl-fe-utils');
  const schema = JSON.parse(jsonSchema);
  const columns = mapProperties(schema, (name, column) => ({ ...column, name })).filter(
    ({ isActivated }) => isActivated !== false,
  );
  const names = [general.getDbData(containerData).name, schema.code || schema.collectionName || schema.name];
  const query = assignTemplates('SELECT TOP 100\n    ${columns}\nFROM ${source};', {
    columns: columns.map(({ name }) => quote(name)).join(',\n    ') || '*',
    source: names.filter(Boolean).map(quote).join('.'),
  });

  return schema.isActivated === false ? comment(query) : query;
};

const writeQueries = ({ entities, views, jsonSchema, containerData }, app) =>
  [...entities, ...views].map((id) => writeQuery({ jsonSchema: jsonSchema[id], containerData }, app));

module.exports = {
  generateScript: (data, logger, callback, app) => callback(null, writeQuery(data, app)),

  generateViewScript: (data, logger, callback, app) => callback(null, writeQuery(data, app)),

  generateContainerScript: (data, logger, callback, app) => callback(null, writeQueries(data, app).join('\n\n')),

  generateModelScript: ({ containers }, logger, callback, app) => {
    const queries = containers.flatMap((container, index) => {
      logger.progress({ message: 'Writing queries', progress: (100 * index) / containers.length });
      return writeQueries(container, app);
    });
    callback(null, queries.join('\n\n'));
  },

  validate: ({ script }, logger, callback) => {
    const warnings = [...script.matchAll(/^ {4}\*\nFROM (.*);$/gm)].map(([, source]) => ({
      type: 'warning',
      title: 'No columns',
      label: source,
      context: 'The model has no active column here, so the query selects whatever the database has.',
    }));
    callback(null, warnings);
  },
};
