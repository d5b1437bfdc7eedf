/*
 * Gives plugins a set of helpers, bundled in `DdlFeUtils`, for walking schemas, comparing lists
 * and preparing columns. Both tables by id come from one recursive walk, `tabulate`, which gets
 * the children of each node from `mapProperties` and `mapItems`. References are resolved by their
 * path first and by the ids in `definitionRefs` second. A column passes through the plugin's
 * provider twice: its schema before the definition is built, and the finished definition after.
 */
import { isEqual } from '../../../common/records.ts';
import { ownValue } from '../../../model/objects.ts';
import { keepWhole } from '../../sql/writing/providers/mssql/texts.ts';

// Functions for plugins that read the schemas which they get. Plugins rely on their names and arguments.

/** The part of a JSON Schema's node that these functions read. */
export interface SchemaNode {
  readonly GUID?: string;
  readonly refId?: string;
  readonly type?: unknown;
  /**
   * Only an explicit false switches a node off; a missing value counts as on.
   */
  readonly isActivated?: boolean;
  readonly properties?: Readonly<Record<string, SchemaNode>>;
  readonly patternProperties?: Readonly<Record<string, SchemaNode>>;
  readonly sampleName?: string;
  readonly items?: SchemaNode | readonly SchemaNode[];
  readonly required?: unknown;
  readonly $ref?: string;
  readonly definitionRefs?: readonly (readonly string[])[];
  readonly [keyword: string]: unknown;
}

type Values = Readonly<Record<string, unknown>>;

/**
 * Replaces each "${key}" in one pass, so that values can't contain placeholders. Of the empty values, only 0 is
 * written.
 */
export const assignTemplates = (template: string, values: Values = {}): string =>
  template.replace(/\$\{(.*?)\}/g, (_, key: string) => {
    // `replace` inserts the result of a function literally, so `$&` or `$$` in a value isn't
    // expanded as it would be in a replacement string.
    const value = ownValue(values, key);
    return value || value === 0 ? String(value) : '';
  });

export const compareGroupItems = <Item extends Values>(
  oldItems: readonly Item[] = [],
  newItems: readonly Item[] = [],
  extraKeys: readonly string[] = [],
) => {
  const keys = ['name', ...extraKeys];
  // One equal key is enough, and the first match wins. A key that the item lacks is passed over,
  // so two items without a name aren't the same for that reason.
  const findSame = (item: Item, others: readonly Item[]): Item | undefined =>
    others.find((other) => keys.some((key) => item[key] !== undefined && isEqual(item[key], other[key])));
  const pairs = newItems.map((item) => ({ new: item, old: findSame(item, oldItems) }));

  // Pairs without a difference are in none of the three lists.
  return {
    added: pairs.filter(({ old }) => !old).map((pair) => pair.new),
    modified: pairs.filter((pair) => pair.old && !isEqual(pair.new, pair.old)),
    deleted: oldItems.filter((item) => !findSame(item, newItems)),
  };
};

export interface ColumnRequest<Column> {
  readonly name: string;
  readonly jsonSchema: SchemaNode;
  readonly parentJsonSchema: SchemaNode;
  readonly definitionJsonSchema?: SchemaNode;
  readonly dbData?: unknown;
  readonly schemaData?: unknown;
  readonly ddlProvider: {
    hydrateJsonSchemaColumn(jsonSchema: SchemaNode, definitionJsonSchema?: SchemaNode): SchemaNode;
    hydrateColumn(data: Omit<ColumnRequest<Column>, 'name' | 'ddlProvider'> & { columnDefinition: Values }): Column;
  };
  /**
   * Gets the hydrated node with the column's name added. Without this function, that node itself
   * is the type.
   */
  readonly getType?: (node: SchemaNode) => unknown;
}

export const createColumnDefinition = <Column>({
  name,
  ddlProvider,
  getType = (node) => node,
  ...others
}: ColumnRequest<Column>): Column => {
  const { parentJsonSchema, definitionJsonSchema } = others;
  const node = ddlProvider.hydrateJsonSchemaColumn(others.jsonSchema, definitionJsonSchema);
  // The order of the keywords is their precedence, and anything but a number is skipped: `length:
  // ''` with `maxLength: 20` gives 20. 0 is a number and is kept.
  const firstNumber = (...keywords: readonly string[]): unknown =>
    keywords.map((keyword) => node[keyword]).find((value) => typeof value === 'number') ?? '';
  // `required` can be something other than a list of names, and then the column is nullable. A
  // default of null becomes the word NULL, while a missing one stays undefined.
  const columnDefinition = {
    name,
    type: getType({ ...node, name }),
    nullable: !(Array.isArray(parentJsonSchema.required) && parentJsonSchema.required.includes(name)),
    primaryKey: node['primaryKey'],
    default: node['default'] === null ? 'NULL' : node['default'],
    length: firstNumber('length', 'maxLength'),
    scale: firstNumber('scale'),
    precision: firstNumber('precision', 'fractSecPrecision'),
    hasMaxLength: node['hasMaxLength'] || '',
    expression: node['expression'],
    isActivated: node.isActivated,
  };

  // `jsonSchema` must follow the spread, so that the provider gets the hydrated node instead of
  // the one from the request.
  return ddlProvider.hydrateColumn({ ...others, columnDefinition, jsonSchema: node });
};

/** A node is only activated if all nodes around it are. */
export const generateIdToActivatedHashTable = (schema: SchemaNode): Record<string, boolean> =>
  tabulate(schema, true, (above, _, { isActivated = true }) => above && isActivated);

/** "address.lines.[0].street" */
export const generateIdToNameHashTable = (schema: SchemaNode): Record<string, string> =>
  tabulate(schema, '', (above, name) => (above ? `${above}.${name}` : name));

/**
 * Computes a value for each node from that of its parent and files it under the node's ids. The
 * root only supplies `start` and gets no entry. Nodes without ids get none either, but still pass
 * their value down.
 */
const tabulate = <Value>(
  schema: SchemaNode,
  start: Value,
  derive: (above: Value, name: string, node: SchemaNode) => Value,
): Record<string, Value> => {
  const table: Record<string, Value> = {};
  const visitChildren = (parent: SchemaNode, above: Value): void => {
    const visit = (name: string, node: SchemaNode): void => {
      const value = derive(above, name, node);
      if (node.GUID) table[node.GUID] = value;
      if (node.refId) table[node.refId] = value;
      visitChildren(node, value);
    };
    mapProperties(parent, visit);
    // Items of a list are called `[0]`, `[1]` and so on, a single schema for all items `[]`.
    mapItems(parent, (key, node) => visit(`[${key}]`, node));
  };
  visitChildren(schema, start);

  return table;
};

/** A single schema for all items gives one result, not a list with one. */
export const mapItems = <Result>({ items }: SchemaNode, map: Visit<Result>): Result | Result[] => {
  if (!items) return [];

  return Array.isArray(items) ? items.map((node, index) => map(String(index), node)) : map('', items as SchemaNode);
};

/**
 * The key of a pattern property is a regular expression and no usable name, so `sampleName` stands
 * in for it. Patterns without one are skipped.
 */
export const mapProperties = <Result>(schema: SchemaNode, map: Visit<Result>): Result[] => [
  ...Object.entries(schema.properties ?? {}).map(([name, node]) => map(name, node)),
  ...Object.values(schema.patternProperties ?? {}).flatMap((node) =>
    node.sampleName ? [map(node.sampleName, node)] : [],
  ),
];

type Visit<Result> = (name: string, node: SchemaNode) => Result;

export const getDefinitionByReference = ({
  propertySchema: { $ref, GUID },
  modelDefinitions,
  internalDefinitions,
  externalDefinitions,
}: {
  readonly propertySchema: SchemaNode;
  readonly modelDefinitions?: SchemaNode;
  readonly internalDefinitions?: SchemaNode;
  readonly externalDefinitions?: SchemaNode;
}): SchemaNode => {
  if (!$ref) return {};

  // The second part is dropped: `#model/definitions/address` gives the scope `#model` and the path
  // `address`.
  const [scope, , ...path] = $ref.split('/');
  const source =
    (scope === '#' ? internalDefinitions : scope === '#model' ? modelDefinitions : externalDefinitions) ?? {};
  // Finds a definition whose name no longer fits the path, by the last id of each of its
  // references. Only the top level of the source is searched this way.
  const isReferredTo = ({ definitionRefs }: SchemaNode) => definitionRefs?.some((ids) => ids.at(-1) === GUID);

  return findNode(source, path) ?? Object.values(source.properties ?? {}).find(isReferredTo) ?? {};
};

/** Between two names there is "properties" or "items", unless the first belongs to a target's fixed structure. */
const findNode = (node: SchemaNode, [name, ...below]: readonly string[]): SchemaNode | undefined => {
  const children = (node.type === 'array' ? node.items : node.properties) as SchemaNode | undefined;
  // Only reached when the reference ends before its first name, as the recursion below goes on
  // only while names are left.
  if (name === undefined) return node.type === 'array' ? children : undefined;

  const child = children && (ownValue(children, name) as SchemaNode | undefined);
  // In a fixed structure the next name follows directly, so nothing is cut off. Elsewhere
  // `properties/lines` becomes `lines`. A path that ends in `properties` therefore gives the node
  // before it.
  const isFolder = child?.['structureType'] && below[0] !== 'properties';
  const rest = isFolder ? below : below.slice(1);
  return child && rest.length > 0 ? findNode(child, rest) : child;
};

type Named = Values & { readonly code?: string; readonly name?: string; readonly collectionName?: string };
type Switched = { readonly isActivated?: boolean };

const isOn = ({ isActivated }: Switched): boolean => isActivated !== false;

/**
 * An empty `code` falls through to the next name, which `??` wouldn't do. In `getDbData` later
 * tabs override earlier ones, except for `name`, which comes from the first.
 */
const general = {
  getEntityName: (entity?: Named): string => entity?.code || entity?.collectionName || '',
  getViewName: ([view]: readonly Named[] = []): string => view?.code || view?.name || '',
  /** The tabs of a container as one record, with the name in the database as `name`. */
  getDbData: (tabs: readonly Named[] = []): Values => ({
    ...Object.assign({}, ...tabs),
    name: tabs[0]?.code || tabs[0]?.name || '',
  }),
  divideIntoActivatedAndDeactivated: <Item extends Switched, Result>(
    items: readonly Item[],
    map: (item: Item) => Result,
  ) => ({
    activatedItems: items.filter(isOn).map((item) => map(item)),
    deactivatedItems: items.filter((item) => !isOn(item)).map((item) => map(item)),
  }),
  /** A statement for SQL Server whose names can't end its batch. */
  keepWhole,
  // An empty list has no deactivated keys, although `some` alone would suggest so.
  checkAllKeysDeactivated: (keys: readonly Switched[]): boolean => keys.length > 0 && !keys.some(isOn),
};

export const DdlFeUtils = {
  assignTemplates,
  general,
  generateIdToActivatedHashTable,
  generateIdToNameHashTable,
  mapItems,
  mapProperties,
  getDefinitionByReference,
  createColumnDefinition,
  compareGroupItems,
};
