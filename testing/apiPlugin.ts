import { mkdirSync, writeFileSync } from 'node:fs';
import { dirname, join } from 'node:path';

/** The plugin's code. It lists each path with the fields of its operations, and each schema with its fields. */
const code = `
const parse = (text) => (typeof text === 'string' ? JSON.parse(text) : text);
const describe = (schema) => schema.$ref ?? Object.keys(schema.properties ?? {});
const byName = (schemas = {}) => Object.fromEntries(Object.entries(schemas).map(([name, each]) => [name, describe(each)]));
exports.generateModelScript = (data, logger, callback) => {
  const paths = data.containers.map(({ containerData, entities, jsonSchema }) => [
    containerData[0]?.name,
    entities.map((id) => byName(parse(jsonSchema[id]).properties)),
  ]);
  const schemas = byName(parse(data.modelDefinitions).properties);
  callback(null, JSON.stringify({ paths: Object.fromEntries(paths), schemas }));
};
`;

/**
 * The plugin's code for reading files. A file is a list of words, which become the fields of "words". Words that begin
 * with a slash are paths to "Entity".
 */
const readingCode = `
exports.reFromFile = ({ filePath }, logger, callback) => {
  const words = require('node:fs').readFileSync(filePath, 'utf8').split(' ');
  if (words[0].startsWith('/')) {
    const modelDefinitions = { definitions: { Entity: { type: 'object' } } };
    const jsonSchema = JSON.stringify({ type: 'object', properties: { body: { $ref: '#model/definitions/Entity' } } });
    return callback(null, [{ doc: { dbName: words[0], collectionName: words[1], modelDefinitions }, jsonSchema }]);
  }
  const properties = Object.fromEntries(words.map((word) => [word, { type: 'string' }]));
  callback(null, [{ doc: { collectionName: 'words' }, jsonSchema: JSON.stringify({ type: 'object', properties }) }]);
};
`;

const files = {
  'package.json': {
    name: 'tinyapi',
    version: '1.0.0',
    engines: { quorvelan: '>=0.1.0' },
    contributes: {
      target: { title: 'Tiny API', versions: ['1.0', '2.0'] },
      features: {
        apiTarget: true,
        relationships: { definitionRelationships: true },
        externalDefinitionsFromTargetSchema: true,
        enableForwardEngineering: { plugin: true },
      },
    },
  },
  'types/text.json': { name: 'text', parentType: 'string', defaultValues: {} },
  'types/record.json': { name: 'record', parentType: 'document', defaultValues: {} },
  'properties_pane/field_level/fieldLevelConfig.json': { structure: { text: [], record: [] } },
  'forward_engineering/config.json': { extension: 'json', isApiSchema: true, feLevelSelector: { model: true } },
  'forward_engineering/api.js': code,
  'reverse_engineering/config.json': { extensions: ['words'] },
  'reverse_engineering/api.js': readingCode,
};

/** Installs the plugin of a small API target, "TINYAPI", below this home folder. */
export const installApiPlugin = (home: string): void => {
  for (const [path, content] of Object.entries(files)) {
    const file = join(home, '.quorvelan', 'plugins', 'tinyapi', path);
    mkdirSync(dirname(file), { recursive: true });
    writeFileSync(file, typeof content === 'string' ? content : JSON.stringify(content));
  }
};
