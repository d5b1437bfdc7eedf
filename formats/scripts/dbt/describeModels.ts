import { createColumnDefinition, mapProperties, type SchemaNode } from '../plugins/ddlFeUtils.ts';
import type { ColumnDefinition, DbtProvider } from './dbtProvider.ts';

/** Model properties as dbt reads them. */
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
  /** Without it, dbt writes the name into its queries as it stands. */
  readonly quote?: true;
  readonly description?: string;
  readonly data_type?: string;
  readonly constraints?: readonly unknown[];
}

/** Of tables and views as plugins get them, each a schema as text. */
export const describeModels = (provider: DbtProvider, schemas: readonly string[]): DbtProperties => ({
  version: 2,
  models: schemas.map((text) => {
    const jsonSchema = JSON.parse(text) as SchemaNode;
    const { code, collectionName, name } = jsonSchema;
    const known = 'collectionName' in jsonSchema ? provider : { ...provider, ...noConstraints };
    const columns = mapProperties(jsonSchema, (key, column) => describeColumn(known, jsonSchema, key, column));
    return {
      name: String(code || collectionName || name || ''),
      ...getDescription(jsonSchema),
      ...withConstraints(known.getCompositeKeyConstraints({ jsonSchema })),
      ...(columns.length > 0 && { columns }),
    };
  }),
});

/** The keys of a table aren't those of a view that shows it, and dbt puts no constraints on views. */
const noConstraints: Pick<DbtProvider, 'getCompositeKeyConstraints' | 'getColumnConstraints'> = {
  getCompositeKeyConstraints: () => [],
  getColumnConstraints: () => [],
};

const describeColumn = (provider: DbtProvider, table: SchemaNode, name: string, jsonSchema: SchemaNode): DbtColumn => {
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
    ...(!isPlainName(name) && { quote: true }),
    ...getDescription(jsonSchema),
    ...(type && { data_type: type }),
    ...withConstraints(provider.getColumnConstraints({ columnDefinition, jsonSchema })),
  };
};

/** What any database takes for a name without quotes, unless it is one of its own words. */
export const isPlainName = (name: string): boolean => /^[a-z_]\w*$/i.test(name);

const getDescription = ({ description }: SchemaNode) =>
  typeof description === 'string' && description ? { description: escapeTemplates(description) } : {};

/** In a description, dbt carries out what looks like a template, and knows only references to blocks of documentation. */
const escapeTemplates = (text: string): string =>
  text.replaceAll(/\{(?:\{(?!\s*doc\s*\()|[%#])/g, (mark) => `{{ '${mark}' }}`);

const withConstraints = (constraints: readonly unknown[]) => (constraints.length > 0 ? { constraints } : {});
