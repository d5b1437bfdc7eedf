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
  // A name may have a line GO, which would end the batch.
  const query = general.keepWhole(
    assignTemplates('SELECT TOP 100\n    ${columns}\nFROM ${source};', {
      columns: columns.map(({ name }) => quote(name)).join(',\n    ') || '*',
      source: names.filter(Boolean).map(quote).join('.'),
    }),
  );

  return schema.isActivated === false ? comment(query) : query;
};

// A delta model, the result of a comparison, has one entity. Its fields are the groups "containers", "entities" and
// "views", each with "added", "deleted" and "modified". An object there has its own properties in `role`, and what has
// happened to it in `compMod`. Here, each new table gets its query.
const writeQueriesOfDelta = ({ jsonSchema }, app) =>
  Object.values(JSON.parse(jsonSchema).properties.entities.properties.added.properties)
    .filter(({ compMod }) => compMod.created)
    .map(({ role, properties, compMod }) => {
      const table = {
        jsonSchema: JSON.stringify({ ...role, properties }),
        containerData: [{ name: compMod.keyspaceName }],
      };
      return writeQuery(table, app);
    })
    .join('\n\n');

const writeQueries = ({ entities, views, jsonSchema, containerData, modelData }, app) => {
  const write = modelData.compMode ? writeQueriesOfDelta : writeQuery;
  return [...entities, ...views].map((id) => write({ jsonSchema: jsonSchema[id], containerData }, app));
};

module.exports = {
  generateScript: (data, logger, callback, app) =>
    callback(null, data.modelData.compMode ? writeQueriesOfDelta(data, app) : writeQuery(data, app)),

  generateViewScript: (data, logger, callback, app) => callback(null, writeQuery(data, app)),

  generateContainerScript: (data, logger, callback, app) => callback(null, writeQueries(data, app).join('\n\n')),

  generateModelScript: ({ containers, modelData }, logger, callback, app) => {
    const queries = containers.flatMap((container, index) => {
      logger.progress({ message: 'Writing queries', progress: (100 * index) / containers.length });
      return writeQueries({ ...container, modelData }, app);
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
