import { getText, type TextKey } from '../../../../config/texts/getText.ts';
import type { Id } from '../../../../model/ids.ts';
import { isBlank, omit, pick } from '../../../../model/objects.ts';
import type { Versions } from '../../../delta/delta.ts';
import { findNames } from '../expressions.ts';
import { isActive } from '../lists.ts';
import { sortByNames } from '../order.ts';
import type { Change, Column, DdlJob, Table } from '../provider.ts';
import { trimmedText } from '../values.ts';
import { changeHeld, type HeldChanges } from './heldChanges.ts';
import { holdsLess } from './narrowing.ts';
import { appliesDrops, withDrops } from './steps.ts';
import { joinObstacles, type Obstacle } from './viewChanges.ts';

/** A table that both models have. */
export interface ChangedTable {
  /** As it stands, in a schema that has its new name already. */
  readonly standing: Table;
  /** What it is called until it gets its new name, where another table needs its old one first. */
  readonly interimName: string | undefined;
  /** The same under the new names of the table and its columns. */
  readonly renamed: Table;
  readonly table: Table;
  /** Whether some table is to have a key or check of this name. */
  readonly isNameTaken?: (name: string) => boolean;
}

/** In the order of a script, which does each for all tables before the next. */
export interface TableChanges {
  /** Keys, checks and indexes go that aren't to stay, or that hold a column which is about to change. */
  readonly release: readonly Change[];
  /** It lets another table have its name. */
  readonly makeWay: readonly Change[];
  readonly alter: readonly Change[];
  readonly constrain: readonly Change[];
  /** In small letters, the names of columns whose foreign keys have to be away meanwhile. */
  readonly remadeColumns: ReadonlyMap<string, Obstacle>;
  /** In small letters, the old names of columns that go. */
  readonly lostColumns: ReadonlyMap<string, Obstacle>;
  readonly lateKeys: HeldChanges['lateKeys'];
  /** In small letters, the names that columns get only once something is deleted. */
  readonly lateColumns: ReadonlySet<string>;
  /** Columns that are no longer to take rows without a value. */
  readonly filledColumns: readonly Column[];
  /** In small letters, the names of columns whose new type holds less. They keep the old one until a person asks for that. */
  readonly narrowedColumns: ReadonlySet<string>;
  /** By their old names in small letters, the columns that no view may hold meanwhile. */
  readonly reshapedColumns: ReadonlyMap<string, Obstacle>;
}

export const changeTable = (job: DdlJob, changed: ChangedTable, remadeTypes: ReadonlySet<Id>): TableChanges => {
  const { provider } = job;
  const { standing, table } = changed;
  const pairs = pairColumns(changed).map((pair) => withoutType(pair, remadeTypes));
  const remade = new Map(provider.holdsColumns ? pairs.flatMap((pair) => findRemade(job, pair, table)) : []);
  const away = new Map(provider.holdsColumns ? findComputedAbove(pairs, remade) : []);
  const remake = (name: string, obstacle: Obstacle | undefined): void => {
    const known = joinObstacles([remade.get(name), obstacle]);
    if (known) remade.set(name, known);
  };
  for (const [pair, obstacle] of away) if (pair.new) remake(pair.new.name.toLowerCase(), obstacle);
  const columns = pairs.flatMap((pair): ColumnPair | readonly ColumnPair[] => {
    const obstacle = away.get(pair);
    return obstacle ? (pair.new ? { new: pair.new, waits: obstacle === 'deletion' } : []) : pair;
  });

  const lost = findLost(pairs);
  const dropped = [...lost].flatMap(([name, obstacle]) => (obstacle === 'deletion' ? name : []));
  const renamedColumns = new Set(
    provider.holdsColumns
      ? columns.flatMap(({ old: column, new: kept }) =>
          column && kept && column.name !== kept.name ? column.name.toLowerCase() : [],
        )
      : [],
  );
  const { released, constrained, lateKeys } = changeHeld(job, changed, { remade, lost, renamed: renamedColumns });
  for (const { newColumns, obstacle } of released) for (const name of newColumns) remake(name, obstacle);
  const waiting = changed.interimName === undefined ? standing : { ...standing, name: changed.interimName };
  const renamings = sortByNames(columns, nameColumns, dropped).map(({ item, interimName, needsDrop }) =>
    item.old && interimName !== undefined
      ? { pair: { ...item, old: { ...item.old, name: interimName } }, from: item.old, needsDrop }
      : { pair: item, needsDrop: needsDrop || item.waits === true || losesValues(item) },
  );
  const late = new Set(renamings.flatMap(({ pair, needsDrop }) => (needsDrop ? (nameColumns(pair).new ?? []) : [])));
  const isLate = (names: readonly string[]): boolean => names.some((name) => late.has(name));

  const present = new Set(table.columns.map(({ name }) => name.toLowerCase()));
  const sources = new Map(table.columns.map((each) => [each.name.toLowerCase(), findNames(getExpression(each))]));
  /** Of a check or a computed column that a person has forgotten when its column went. */
  const noteLost = (changes: readonly Change[], names: Iterable<string>, waits: boolean): readonly Change[] => {
    // An index can hold a computed column that isn't there again.
    const used = new Set([...names].flatMap((name) => [name, ...(sources.get(name) ?? [])]));
    const missing = standing.columns.flatMap(({ name }) => {
      const key = name.toLowerCase();
      return used.has(key) && lost.has(key) && !present.has(key) ? name : [];
    });
    const isMissing = waits || appliesDrops(job) || missing.some((name) => lost.get(name.toLowerCase()) === 'change');
    const [first, ...others] = changes;
    if (!first || missing.length === 0 || !isMissing) return changes;

    const reason = getText(undefined, 'SCRIPTS___LOST_COLUMNS', { names: missing.join(', ') });
    return asComments([{ ...first, statement: `${reason}\n${first.statement}` }, ...others]);
  };

  const filled = columns.flatMap((pair) => (needsValues(pair) ? (pair.new ?? []) : []));
  const unfilled = new Set(filled.map(({ name }) => name.toLowerCase()));

  return {
    release: [
      ...released.flatMap(({ drop, newColumns, obstacle }) =>
        withDrops(drop, obstacle === 'deletion' || isLate(newColumns)),
      ),
      ...[...away].flatMap(([pair, obstacle]) =>
        pair.old ? withDrops(provider.dropColumn(pair.old, standing), obstacle === 'deletion') : [],
      ),
      ...columns.flatMap(({ typed, old }) =>
        typed && old
          ? provider.alterColumn(provider.hydrateAlterColumn({ old: typed, new: old }, standing), standing)
          : [],
      ),
    ],
    makeWay: provider.alterTable({ old: standing, new: waiting }),
    alter: [
      ...columns.flatMap((pair) => (pair.old && !pair.new ? provider.dropColumn(pair.old, waiting) : [])),
      ...provider.alterTable({ old: waiting, new: table }),
      ...renamings.flatMap(({ pair, from }) =>
        from ? provider.alterColumn(provider.hydrateAlterColumn({ old: from, new: pair.old }, table), table) : [],
      ),
      ...renamings.flatMap(({ pair, needsDrop }) => {
        const changes = withDrops(changeColumn(job, pair, table), needsDrop);
        return pair.new ? noteLost(changes, findNames(getExpression(pair.new)), needsDrop) : changes;
      }),
      ...noteOptions(job, changed),
    ],
    constrain: constrained.flatMap(({ held: { add, columns: names, isPrimaryKey }, waits }) => {
      const isPossible = provider.canRequireValues || !isPrimaryKey || !names.some((name) => unfilled.has(name));
      const needsDrop = waits || isLate(names);
      return noteLost(withDrops([{ ...add, isActivated: add.isActivated && isPossible }], needsDrop), names, needsDrop);
    }),
    remadeColumns: remade,
    lostColumns: lost,
    lateKeys,
    lateColumns: late,
    filledColumns: provider.canRequireValues ? filled : [],
    narrowedColumns: new Set(
      columns.flatMap((pair) => (pair.new && isNarrowed(job, pair, table) ? pair.new.name.toLowerCase() : [])),
    ),
    reshapedColumns: new Map(
      pairs.flatMap((pair) => {
        const obstacle = away.get(pair) ?? findObstacle(job, pair, table);
        return pair.old && obstacle ? [[pair.old.name.toLowerCase(), obstacle] as const] : [];
      }),
    ),
  };
};

/** By their old names in small letters. What was computed is no loss, so such columns don't wait for a person. */
const findLost = (pairs: readonly ColumnPair[]): ReadonlyMap<string, Obstacle> =>
  new Map(
    pairs.flatMap(({ old, new: column }) =>
      old && !column && isActive(old)
        ? [[old.name.toLowerCase(), getExpression(old) ? 'change' : 'deletion'] as const]
        : [],
    ),
  );

/** Computed columns hold those that they are computed from. They have no values of their own to lose. */
const findComputedAbove = (
  pairs: readonly ColumnPair[],
  remade: ReadonlyMap<string, Obstacle>,
): readonly (readonly [ColumnPair, Obstacle])[] => {
  const lost = findLost(pairs);
  const changing = new Map(
    pairs.flatMap(({ old, new: column }) => {
      const name = old?.name.toLowerCase() ?? '';
      const isRenamed = old && column && old.name !== column.name;
      const obstacle = isRenamed ? 'change' : column ? remade.get(column.name.toLowerCase()) : lost.get(name);
      return old && obstacle ? [[name, obstacle] as const] : [];
    }),
  );
  return pairs.flatMap((pair) => {
    const { old, new: column } = pair;
    if (!old || !isActive(old) || !getExpression(old)) return [];
    const own = column ? remade.get(column.name.toLowerCase()) : undefined;
    const obstacle = joinObstacles([...findNames(getExpression(old))].map((name) => changing.get(name.toLowerCase())));
    return obstacle ? [[pair, column ? (joinObstacles([own, obstacle]) ?? obstacle) : 'change'] as const] : [];
  });
};

/** Another type, or another column in its place. */
const findObstacle = (job: DdlJob, pair: ColumnPair, table: Table): Obstacle | undefined => {
  const { provider } = job;
  const { old, renamed, typed, new: column } = pair;
  if (!old || !renamed || !column) return old && 'deletion';
  if (!isActive(old) || !isActive(column)) return undefined;
  if (isComputedAnew(renamed, column)) return 'change';
  const { types, defaults } = provider.hydrateAlterColumn({ old: renamed, new: column }, table);
  const onlyShape = {
    old: { ...column, isRequired: renamed.isRequired },
    new: column,
    types,
    defaults: { old: defaults.new, new: defaults.new },
    isRenamed: false,
    isDescribedAnew: false,
  };
  if (!typed && !provider.alterColumn(onlyShape, table).some(isActive)) return undefined;
  return !typed && isNarrowed(job, pair, table) ? 'deletion' : 'change';
};

interface ColumnPair extends Partial<Versions<Column>> {
  /** The old column with its user-defined type, which is made anew while it does with the plain one. */
  readonly typed?: Column | undefined;
  /** The old column under its new name. */
  readonly renamed?: Column | undefined;
  /** It is computed from a column that only changes once a person asks for that. */
  readonly waits?: boolean;
}

const nameColumns = ({ old, new: column }: ColumnPair): Partial<Versions<string>> => ({
  ...(old && { old: old.name.toLowerCase() }),
  ...(column && { new: column.name.toLowerCase() }),
});

const pairColumns = ({ standing, renamed, table }: ChangedTable): readonly ColumnPair[] => {
  const places = new Map(standing.columns.map(({ properties }, place) => [properties.id, place]));
  const kept = new Set(table.columns.map(({ properties }) => properties.id));
  return [
    ...standing.columns.flatMap((old) => (kept.has(old.properties.id) ? [] : { old })),
    ...table.columns.map((column) => {
      const place = places.get(column.properties.id);
      return place === undefined
        ? { new: column }
        : { old: standing.columns[place], renamed: renamed.columns[place], new: column };
    }),
  ];
};

const withoutType = (pair: ColumnPair, remadeTypes: ReadonlySet<Id>): ColumnPair => {
  const { old, renamed } = pair;
  if (!old?.userType || !remadeTypes.has(old.userType.properties.id)) return pair;
  return {
    ...pair,
    typed: old,
    old: { ...old, userType: undefined },
    ...(renamed && { renamed: { ...renamed, userType: undefined } }),
  };
};

/** A column whose type changes, or whether it may be empty. */
const findRemade = (job: DdlJob, pair: ColumnPair, table: Table): readonly (readonly [string, Obstacle])[] => {
  const { old, typed, renamed, new: column } = pair;
  if (!old || !renamed || !column) return [];

  const { types } = job.provider.hydrateAlterColumn({ old: renamed, new: column }, table);
  if (types.old === types.new && old.isRequired === column.isRequired && !isComputedAnew(renamed, column)) return [];
  const waits = !typed && (isNarrowed(job, pair, table) || losesValues(pair));
  return [[column.name.toLowerCase(), waits ? 'deletion' : 'change']];
};

/** Without a value for it, no row can stay. */
export const needsValues = ({ old, new: column }: ColumnPair): boolean => {
  if (!column?.isRequired || !isActive(column) || getExpression(column)) return false;
  if (old && isActive(old)) return !old.isRequired;
  const { identity, autoincrement, default: value } = column.properties as Readonly<Record<string, unknown>>;
  return [identity, autoincrement, value].every(isBlank);
};

/** A type of a person's own holds what it is made from. */
const isNarrowed = ({ provider }: DdlJob, { renamed, new: column }: ColumnPair, table: Table): boolean => {
  if (!renamed || !column || ![renamed, column].every(isActive) || isComputedAnew(renamed, column)) return false;
  const [old, plain] = [renamed, column].map((each) => ({ ...each, userType: undefined })) as [Column, Column];
  return (
    !getExpression(column) &&
    holdsLess(provider.hydrateAlterColumn({ old, new: plain }, table).types, provider.plainLength)
  );
};

const changeColumn = (job: DdlJob, pair: ColumnPair, table: Table): readonly Change[] => {
  const { provider } = job;
  const { old, renamed, new: column } = pair;
  if (!column) return [];
  if (!old || !renamed || (!isActive(old) && isActive(column))) return provider.addColumn(column, table);

  const alter = (columns: Versions<Column>): readonly Change[] =>
    provider.alterColumn(provider.hydrateAlterColumn(columns, table), table);
  const kept = { ...old, name: column.name };
  // The database has it still. Whether it may go is for a person to say.
  if (isActive(old) && !isActive(column)) {
    return [...alter({ old, new: kept }), ...asComments(provider.dropColumn(kept, table))];
  }
  if (isComputedAnew(renamed, column))
    return [...provider.dropColumn(old, table), ...provider.addColumn(column, table)];

  return [
    ...(isNarrowed(job, pair, table)
      ? [
          ...alter({ old, new: kept }),
          ...withDrops(alter({ old: kept, new: column })).map((change, place) => ({
            ...change,
            isDrop: true,
            ...(place === 0 && { demand: { kind: 'type' as const, tableId: table.id, name: column.name } }),
          })),
        ]
      : alter({ old, new: column })),
    ...noteColumn(job, renamed, column, table),
  ];
};

const asComments = (changes: readonly Change[]): readonly Change[] =>
  changes.map((change) => ({ ...change, isActivated: false }));

/** What people have entered makes way for what is computed, or what was computed for an empty column. */
const losesValues = ({ old, renamed, new: column }: ColumnPair): boolean =>
  [old, column].every((each) => each && isActive(each)) &&
  renamed !== undefined &&
  column !== undefined &&
  isComputedAnew(renamed, column) &&
  !(getExpression(renamed) && getExpression(column));

const isComputedAnew = (old: Column, column: Column): boolean => getExpression(old) !== getExpression(column);

const getExpression = ({ properties }: Column): string => trimmedText(properties['expression']);

/** What no statement changes in a column that stands, such as how it counts. */
const noteColumn = ({ provider }: DdlJob, old: Column, column: Column, table: Table): readonly Change[] => {
  const fixed = { ...omit(old.properties, alterable), ...pick(column.properties, alterable) } as Column['properties'];
  const definition = provider.convertColumnDefinition(column, table);
  if (provider.convertColumnDefinition({ ...column, properties: fixed }, table) === definition) return [];

  return note('SCRIPTS___UNALTERABLE_COLUMN', definition);
};

const alterable =
  `type childType mode subtype length maxLength hasMaxLength precision scale timePrecision fractSecPrecision default
  defaultConstraintName required name code description refDescription`.split(/\s+/);

/** What no statement changes in a table that stands. */
const noteOptions = ({ provider }: DdlJob, { renamed, table }: ChangedTable): readonly Change[] => {
  const [old, wanted] = [renamed, table].map((each) =>
    provider.createTable(
      {
        ...table,
        columns: [],
        indexes: [],
        findKeys: each.findKeys,
        findWay: each.findWay,
        properties: { ...each.properties, description: '', ifNotExist: false },
      },
      [],
    ),
  );
  return old === wanted ? [] : note('SCRIPTS___UNALTERABLE_TABLE', wanted ?? '');
};

const note = (key: TextKey, statement: string): readonly Change[] => [
  { statement: `${getText(undefined, key)}\n${statement}`, isActivated: false },
];
