import type { ParsedDdl, ParsedTable } from '../parsedDdl.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import type { Entity } from '../../../model/entity.ts';
import type { Definition, Field } from '../../../model/field.ts';
import type { Id } from '../../../model/ids.ts';
import { findInLists, indexById } from '../../../model/indexById.ts';
import type { Model } from '../../../model/model.ts';
import type { RelationshipRecord } from '../../../model/relationship.ts';
import type { View } from '../../../model/view.ts';
import { getObjectName } from '../../../modelling/labels/objectName.ts';
import { isReference } from '../../../modelling/navigation.ts';
import { resolveEntityReferenceDiff } from '../../../modelling/references/polyglot.ts';
import { describeLosses, type Loss } from '../../reading/describeLosses.ts';
import { findTableOfSource } from '../../reading/namesInSource.ts';
import type { ModelParts, ReadWarning, Renamed } from '../../reading/reader.ts';
import { NamedObjects, type ObjectName } from '../commands/namedObjects.ts';
import type { SqlDialect } from '../dialectNames.ts';

export interface ConversionRequest {
  readonly parsed: ParsedDdl;
  readonly dialect: Pick<SqlDialect, 'key' | 'title' | 'defaultSchemaName' | 'reader' | 'sizes'>;
  readonly target: TargetConfigs;
  /** The model and the earlier parts, which foreign keys, views and types may refer to. */
  readonly model: Model;
  readonly earlier: readonly ModelParts[];
  /** Tables of the model that the script changes, as it has found them. */
  readonly altered?: readonly ParsedTable[];
  readonly droppedKeys?: readonly RelationshipRecord[];
}

/** The state of converting one script: the items for its names so far, and what is missing in the result. */
export interface Conversion extends ConversionRequest {
  /** The script's own entities. They hide older ones of the same name. */
  readonly entities: NamedObjects<Entity>;
  /** Entities by names that they had earlier in the script. */
  readonly renamedEntities: NamedObjects<Entity>;
  /** The names that columns had earlier in the script, by the ids of their fields. */
  readonly formerNames: Map<Id, readonly string[]>;
  /** New columns of tables in the model that have had to get another name there, and their own ones. */
  readonly addedColumns: (Renamed & { readonly code: string })[];
  readonly knownEntities: NamedObjects<Entity>;
  readonly views: NamedObjects<View>;
  readonly knownViews: NamedObjects<View>;
  readonly types: NamedObjects<Definition>;
  /** Those of the model, which a migration uses without creating them. */
  readonly knownTypes: NamedObjects<Definition>;
  /** The columns of tables that those of views show, by the ids of the latter. */
  readonly shownFields: Map<Id, Field>;
  readonly warnings: ReadWarning[];
  /** The names of objects that the target has no place for, by their kind. */
  readonly leftOut: Map<string, string[]>;
  /** Objects that differ from the script, since keys and indexes require it. */
  readonly changed: string[];
  /** How often an option of a column or a table had no place, by its words in SQL. */
  readonly lostOptions: Map<string, number>;
}

export const beginConversion = (request: ConversionRequest, known = nameKnownObjects(request)): Conversion => {
  const { defaultSchemaName } = request.dialect;
  const types = new NamedObjects<Definition>(defaultSchemaName);
  for (const type of request.earlier.flatMap(({ definitions = [] }) => definitions)) {
    types.add({ name: type.name ?? '' }, type);
  }
  const knownTypes = new NamedObjects<Definition>(defaultSchemaName);
  for (const type of request.model.definitions?.properties ?? []) {
    knownTypes.add(
      { schemaName: type.quorvelanMeta?.schemaOfType?.name, name: getObjectName(type, 'technical') },
      type,
    );
  }

  return {
    ...request,
    entities: new NamedObjects(defaultSchemaName),
    renamedEntities: new NamedObjects(defaultSchemaName),
    formerNames: new Map(),
    addedColumns: [],
    ...known,
    views: new NamedObjects(defaultSchemaName),
    types,
    knownTypes,
    shownFields: new Map(),
    warnings: [],
    leftOut: new Map(),
    changed: [],
    lostOptions: new Map(),
  };
};

export type KnownObjects = Pick<Conversion, 'knownEntities' | 'knownViews'>;

export const nameKnownObjects = ({
  model,
  earlier,
  dialect,
}: Pick<ConversionRequest, 'model' | 'earlier'> & Partial<Pick<ConversionRequest, 'dialect'>>): KnownObjects => {
  const knownEntities = new NamedObjects<Entity>(dialect?.defaultSchemaName);
  const knownViews = new NamedObjects<View>(dialect?.defaultSchemaName);
  for (const { buckets = [], collections = [], views = [] } of [...earlier.toReversed(), model]) {
    const names = new Map(buckets.map(({ id, name, code }) => [id, code || name]));
    for (const entity of collections) {
      const schemaName = names.get(entity.bucketId ?? '');
      knownEntities.add({ schemaName, name: entity.code || entity.collectionName }, entity);
    }
    for (const view of views)
      knownViews.add({ schemaName: names.get(view.bucketId ?? ''), name: view.code || view.name }, view);
  }
  return { knownEntities, knownViews };
};

export const findEntity = (conversion: Conversion, name: ObjectName): Entity | undefined => {
  const { entities, renamedEntities, knownEntities, model, dialect } = conversion;
  const own = entities.find(name) ?? renamedEntities.find(name);
  if (own) return own;

  const known = knownEntities.find(name);
  if (known && !indexById(model.collections).has(known.id)) return known;
  const schemaName = name.schemaName || dialect.defaultSchemaName;
  return findTableOfSource(model, { name: name.name, schemaName }) ?? known;
};

/** A derived table has its columns from a definition. */
export const withShownColumns = <Table extends Entity | View>(model: Model, table: Table): Table => {
  const shown = isReference(table) ? resolveEntityReferenceDiff({ model, reference: table }) : undefined;
  return shown ? { ...table, properties: shown.properties } : table;
};

export const findView = ({ views, knownViews }: Conversion, name: ObjectName): View | undefined =>
  views.find(name) ?? knownViews.find(name);

/** The column of a table that a column of a view shows, or the given one if it is a table's own. */
export const findShownField = ({ shownFields, model, earlier }: Conversion, field: Field): Field | undefined => {
  if (field.refType !== 'collectionReference') return field;
  const [ownerId = '', fieldId = ''] = field.refIdPath ?? [];
  const lists = [model, ...earlier].map(({ collections }) => collections);
  return shownFields.get(field.id) ?? indexById(findInLists(lists, ownerId)?.properties).get(fieldId);
};

export const leaveOut = ({ leftOut }: Conversion, what: string, name: unknown): void => {
  const names = leftOut.get(what) ?? [];
  leftOut.set(what, names);
  names.push(String(name));
};

export const getWarnings = ({
  parsed,
  warnings,
  leftOut,
  changed,
  lostOptions,
}: Conversion): readonly ReadWarning[] => {
  const options = [...lostOptions].map(([words, count]) => (count > 1 ? `${words} ${count} times` : words));
  const optionCount = [...lostOptions.values()].reduce((sum, each) => sum + each, 0);
  const losses: readonly Loss[] = [
    ...[...leftOut].map(([skipped, names]) => ({ skipped, count: names.length, names: [...new Set(names)] })),
    ...(optionCount > 0 ? [{ skipped: 'option', count: optionCount, names: options }] : []),
    ...(changed.length > 0 ? [{ changed }] : []),
  ];

  return [
    ...parsed.warnings,
    ...warnings,
    ...losses.map((loss) => ({ ...loss, message: describeLosses([loss], Infinity).join(' ') })),
  ];
};
