import { memoizeWith } from '../../common/memoize.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { getWrittenDialect, type WrittenDialect } from '../../config/writtenDialect.ts';
import type { AnyItem, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { textOf } from '../../model/objects.ts';
import { getDialectRules } from '../columnTypes/dialectRules.ts';
import { listConstraintNames } from '../names/constraintNames.ts';
import { isChoice, isMultipleStructureField } from '../fieldTypes/fieldTypes.ts';
import { groupByDatabase } from '../items/databaseName.ts';
import { getName, getNameInDatabase } from '../items/idToNames.ts';

/** Whether the target is a database of tables for which the application writes the scripts itself. */
const hasTables = (target: TargetConfigs): boolean => getWrittenDialect(target) !== undefined;

/**
 * Whether `Note` and `NOTE` are one name among the fields of an item, or among the model's objects. Documents in a
 * column distinguish them.
 */
export const ignoresCase = (target: TargetConfigs, owner?: TreeItem): boolean =>
  hasTables(target) &&
  (!owner || (!owner.isCaseSensitive && ('collectionName' in owner || owner.definitionEntityType === 'collection')));

/** A key that is equal for names that the database takes for the same. Empty when the item has no name there. */
export const getKeyInDatabase = (item: AnyItem, isWithoutCase: boolean): string => {
  const name = getNameInDatabase(item);
  return isWithoutCase && !item.isCaseSensitive ? name.toLowerCase() : name;
};

/**
 * Alternatives are identified by their content, items of arrays by their place, so a name is possible but not needed.
 * What stands in place of a conditional's name is the same for all of them.
 */
export const isNameless = (item: AnyItem): boolean =>
  item.type === 'conditional' ||
  (!item.name && Boolean(item.subschema || item.choice || item.arrayItem || isMultipleStructureField(item)));

/** The database itself names the parts of a reference to a document, whatever names it allows elsewhere. */
export const hasGivenNames = (parent: TreeItem | undefined): boolean => parent?.dbRef === true;

export interface NameFaults {
  /**
   * Names that would be the same in the database, with the model's own names for them: `crm.customers.email ("E-mail",
   * "email")`.
   */
  readonly repeated: readonly string[];
  /** The places of items that would have no name there: `crm.customers (3)`. */
  readonly nameless: readonly string[];
}

interface NameSearch {
  readonly target: TargetConfigs;
  readonly model: Model;
  /** The dialect of a script, where it isn't the target's own. */
  readonly dialect?: WrittenDialect | undefined;
}

/**
 * Finds items whose names can't stand side by side in the database. Deactivated items are left out, since no script has
 * them.
 * @param ids the entities, views and edges to check; all when left out
 */
export const findNameFaults = (
  { target, model, dialect = getWrittenDialect(target) }: NameSearch,
  ids?: ReadonlySet<Id>,
): NameFaults => {
  const { buckets = [], collections = [], views = [], graphConnections = [], definitions } = model;
  const choose = <Item extends TreeItem>(items: readonly Item[]) => items.filter(({ id }) => ids?.has(id) ?? true);
  const entities = choose(collections);
  const chosenViews = choose(views);
  const isWithoutCase = ignoresCase(target);
  const findAmong = (items: readonly TreeItem[], path: string) => judgeSiblings(items, path, isWithoutCase);

  const faults = groupByDatabase(buckets).map((schemas) => findAmong(schemas, ''));
  for (const lists of hasTables(target) ? [[...entities, ...chosenViews]] : [entities, chosenViews]) {
    for (const [bucketId, items] of Map.groupBy(lists, (item) => textOf(item.bucketId) ?? '')) {
      const container = indexById(buckets).get(bucketId);
      if (container?.isActivated === false) continue;
      const path = container ? getNameInDatabase(container) : '';
      faults.push(findAmong(items, path), ...items.filter(isActive).map((item) => judgeFields(item, target, path)));
      faults.push(judgeConstraints(items.filter(isActive), dialect, path));
    }
  }
  // Edges may share their names, but not those of their fields.
  faults.push(...choose(graphConnections).map((edge) => judgeFields(edge, target, '')));
  if (definitions) faults.push(judgeFields(definitions, target, ''));
  return joinFaults(faults);
};

const joinFaults = (faults: readonly NameFaults[]): NameFaults => ({
  repeated: faults.flatMap(({ repeated }) => repeated),
  nameless: faults.flatMap(({ nameless }) => nameless),
});

const isActive = ({ isActivated }: TreeItem): boolean => isActivated !== false;

/** Names of indexes belong to their table, and in some databases those of keys, checks and defaults to the schema. */
const judgeConstraints = (
  tables: readonly TreeItem[],
  dialect: WrittenDialect | undefined,
  path: string,
): NameFaults => {
  if (!dialect) return noFaults;
  const isInSchema = getDialectRules(dialect).hasKeyNamesInSchema;
  const names = tables.flatMap((table) =>
    listConstraintNames(table).map(({ name, isIndex }) => {
      const home = isInSchema && !isIndex ? path : joinPath(path, getNameInDatabase(table));
      return { name: joinPath(home, name), table: getNameInDatabase(table) };
    }),
  );
  const repeated = [...Map.groupBy(names, ({ name }) => name.toLowerCase()).values()].flatMap(([first, ...others]) => {
    if (!first || others.length === 0) return [];
    const owners = new Set([first, ...others].map(({ table }) => table));
    return owners.size > 1 ? `${first.name} (${[...owners].map((owner) => `"${owner}"`).join(', ')})` : first.name;
  });
  return { repeated, nameless: [] };
};

const judgeFields = memoizeWith((owner: TreeItem, target: TargetConfigs, above: string): NameFaults => {
  const { properties = [] } = owner;
  const path = joinPath(above, getNameInDatabase(owner));
  const faults = [
    hasGivenNames(owner) ? noFaults : judgeSiblings(properties, path, ignoresCase(target, owner)),
    ...properties.flatMap((field) => (field.properties && isActive(field) ? judgeFields(field, target, path) : [])),
  ].filter((each) => each !== noFaults);
  return faults.length > 0 ? joinFaults(faults) : noFaults;
});

const noFaults: NameFaults = { repeated: [], nameless: [] };

const judgeSiblings = (siblings: readonly TreeItem[], path: string, isWithoutCase: boolean): NameFaults => {
  const named = (siblings as readonly AnyItem[]).filter(
    (item) => isActive(item) && !isNameless(item) && !isChoice(item) && !item.isPatternField,
  );
  const byKey = Map.groupBy(named, (item) => getKeyInDatabase(item, isWithoutCase));
  if (byKey.size === named.length && !byKey.has('')) return noFaults;

  const nameless = (byKey.get('') ?? []).map((item) => `${path} (${siblings.indexOf(item) + 1})`.trim());
  byKey.delete('');
  const repeated = [...byKey.values()].flatMap((items) => (items.length > 1 ? describeNamesakes(items, path) : []));
  return { repeated, nameless };
};

const describeNamesakes = (items: readonly TreeItem[], path: string): string => {
  const name = joinPath(path, getNameInDatabase(items[0] ?? {}));
  const own = items.map(getName);
  return new Set(own).size > 1 ? `${name} (${own.map((each) => `"${each}"`).join(', ')})` : name;
};

const joinPath = (...names: readonly string[]): string => names.filter(Boolean).join('.');
