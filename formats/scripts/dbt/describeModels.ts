import { mapTexts } from '../../../common/records.ts';
import { createColumnDefinition, mapProperties, type SchemaNode } from '../plugins/ddlFeUtils.ts';
import type { ColumnDefinition, DbtProvider, DialectProvider } from './dbtProvider.ts';

/** The properties of models in the format of dbt. */
export interface DbtProperties {
  readonly version: 2;
  readonly models: readonly DbtModel[];
}

interface DbtModel {
  readonly name: string;
  readonly description?: string;
  readonly constraints?: readonly unknown[];
  readonly columns?: readonly DbtColumn[];
}

interface DbtColumn {
  readonly name: string;
  /** When left out, dbt writes the name into its queries without quotes. */
  readonly quote?: true;
  readonly description?: string;
  readonly data_type?: string;
  readonly constraints?: readonly unknown[];
}

/** Describes tables and views, which plugins get as schemas in text form. */
export const describeModels = (provider: DialectProvider, schemas: readonly string[]): DbtProperties => ({
  version: 2,
  models: schemas.map((text) => mapTexts(describeModel(provider, JSON.parse(text) as SchemaNode), escapeTemplates)),
});

const describeModel = (provider: DialectProvider, jsonSchema: SchemaNode): DbtModel => {
  const { code, collectionName, name } = jsonSchema;
  const known = 'collectionName' in jsonSchema ? provider : { ...provider, ...noConstraints };
  const columns = mapProperties(jsonSchema, (key, column) => describeColumn(known, jsonSchema, key, column));
  return {
    name: String(code || collectionName || name || ''),
    ...getDescription(jsonSchema),
    ...withConstraints(known.getCompositeKeyConstraints({ jsonSchema })),
    ...(columns.length > 0 && { columns }),
  };
};

/** A view doesn't have the keys of its table, and dbt has no constraints for views. */
const noConstraints: Pick<DbtProvider, 'getCompositeKeyConstraints' | 'getColumnConstraints'> = {
  getCompositeKeyConstraints: () => [],
  getColumnConstraints: () => [],
};

const describeColumn = (
  provider: DialectProvider,
  table: SchemaNode,
  name: string,
  jsonSchema: SchemaNode,
): DbtColumn => {
  const columnDefinition = createColumnDefinition<ColumnDefinition>({
    name,
    jsonSchema,
    parentJsonSchema: table,
    getType: ({ mode, childType, type }) => String(mode || childType || (Array.isArray(type) ? type[0] : type) || ''),
    ddlProvider: {
      hydrateJsonSchemaColumn: (column, definition) => ({ ...definition, ...column }),
      hydrateColumn: (column) => column.columnDefinition as ColumnDefinition,
    },
  });
  const known = provider.hasType(columnDefinition.type)
    ? columnDefinition.type
    : provider.getDefaultType(columnDefinition.type);
  const type = known && provider.decorateType({ type: known, columnDefinition });

  return {
    name,
    ...(provider.needsQuotes(name, table) && { quote: true }),
    ...getDescription(jsonSchema),
    ...(type && { data_type: type }),
    ...withConstraints(provider.getColumnConstraints({ columnDefinition, jsonSchema })),
  };
};

const getDescription = ({ description }: SchemaNode) =>
  typeof description === 'string' && description ? { description } : {};

/**
 * Wherever dbt reads a text, it runs what looks like a template, which can print variables of the environment. Only a
 * whole reference to a block of documentation stays one, in descriptions.
 */
const escapeTemplates = (text: string, key: string): string =>
  text.replaceAll(key === 'description' ? otherTemplates : templates, (mark) => `{{ '${mark}' }}`);

const templates = /\{[{%#]/g;
const otherTemplates = /\{(?:\{(?!\s*doc\s*\(\s*(?:'[\w.-]+'|"[\w.-]+")\s*\)\s*\}\})|[%#])/g;

const withConstraints = (constraints: readonly unknown[]) => (constraints.length > 0 ? { constraints } : {});
