import type { DdlCommand } from './commands/commands.ts';
import { isSameName, type ObjectName } from './commands/namedObjects.ts';
import { nameOf } from './commands/script.ts';

export interface Script {
  readonly path: string;
  readonly commands: readonly DdlCommand[];
}

export interface ArrangedScripts<Member> {
  /** The scripts of each database, in an order in which they can run as one. */
  readonly databases: readonly (readonly Member[])[];
  /** Scripts that undo others, as migration tools keep them. */
  readonly undoing: readonly Member[];
}

/**
 * Sorts scripts that belong together. Migrations change in one file what another one has created, and projects keep a
 * file for each table.
 */
export const arrangeScripts = <Member extends Script>(scripts: readonly Member[]): ArrangedScripts<Member> => {
  const { length } = findFolder(scripts);
  const parts = inOrderOfNames(scripts.map((script) => describeScript(script, script.path.slice(length))));
  const undoing = findUndoing(parts);
  const databases = findDatabases(parts.filter((part) => !undoing.has(part)));
  return {
    databases: databases.map((database) => inWorkingOrder(database).map(({ script }) => script)),
    undoing: [...undoing].map(({ script }) => script),
  };
};

interface Part<Member extends Script = Script> {
  readonly script: Member;
  /** The path below the folder that all scripts share. */
  readonly path: string;
  readonly tables: readonly ObjectName[];
  readonly views: readonly ObjectName[];
  readonly dropped: readonly ObjectName[];
  readonly changed: readonly ObjectName[];
  /** Tables that foreign keys refer to, which may be created later. */
  readonly referred: readonly ObjectName[];
}

const describeScript = <Member extends Script>(script: Member, path: string): Part<Member> => {
  const tables: ObjectName[] = [];
  const views: ObjectName[] = [];
  const dropped: ObjectName[] = [];
  const changed: ObjectName[] = [];
  const referred: ObjectName[] = [];
  for (const command of script.commands) {
    if (command.type === 'addTable') {
      tables.push(nameOf(command.data));
      changed.push(...(command.data.likes ?? []).map(nameOf));
    } else if (command.type === 'addView') views.push(command.data);
    else if (command.type === 'removeTableOrView') dropped.push(nameOf(command));
    else if (command.type === 'removeTrigger') continue;
    else if (command.type === 'addRelationship') {
      const { childDbName, childTableName, parentDbName, parentTableName } = command.data;
      changed.push({ schemaName: childDbName, name: childTableName });
      referred.push({ schemaName: parentDbName, name: parentTableName });
    } else if (command.type === 'updateEntityGroupItem') {
      changed.push({ schemaName: command.schemaName, name: command.entityName });
    } else if ('tableName' in command) {
      changed.push(nameOf(command));
      if (command.type === 'renameTable') tables.push({ ...nameOf(command), name: command.newName });
    }
  }
  return { script, path, tables, views, dropped, changed, referred };
};

/** Creates a function that finds the scripts that create a table or a view. A name without a schema may be in any. */
const createMakerSearch = <Member extends Part>(parts: readonly Member[]) => {
  const all = parts.flatMap((part) => [...part.tables, ...part.views].map((made) => ({ made, part })));
  const byName = Map.groupBy(all, ({ made }) => made.name.toLowerCase());
  return ({ schemaName, name }: ObjectName): readonly Member[] =>
    (byName.get(name.toLowerCase()) ?? [])
      .filter(({ made }) => !schemaName || !made.schemaName || isSameName(made.schemaName, schemaName))
      .map(({ part }) => part);
};

/**
 * Finds scripts that undo others. Such a script creates nothing of its own, and is named like one that it undoes:
 * `U1__a.sql` for `V1__a.sql`, `a/down.sql` for `a/up.sql`. Or it drops everything, or only drops and has no number in
 * its name.
 */
const findUndoing = <Member extends Part>(parts: readonly Member[]): ReadonlySet<Member> => {
  const isNamedSo = ({ path }: Part) => undoingWord.test(path);
  // The innermost name that isn't just a direction: "0001_a" of "rollback/0001_a.sql", "a" of "a/down.sql".
  const getSubject = ({ path }: Part) =>
    path
      .toLowerCase()
      .replace(/\.\w+$/, '')
      // The text behind a version may be anything.
      .replace(/(?<=^|[\\/])[uv](\d[\d._]*)__.*/, '$1')
      .replaceAll(wayWord, '')
      .split(/[\\/]/)
      .map((name) => name.replaceAll(/[^\p{L}\d]+/gu, ' ').trim())
      .findLast(Boolean);
  const others = parts.filter((part) => !isNamedSo(part));
  const subjects = new Set(others.map(getSubject));
  const findMakers = createMakerSearch(others);
  const tables = others.flatMap((part) => part.tables);

  const isUndoing = (part: Part): boolean => {
    const made = [...part.tables, ...part.views];
    if (isNamedSo(part) && subjects.has(getSubject(part))) return made.every((name) => findMakers(name).length > 0);
    if (made.length > 0 || !part.dropped.some((name) => findMakers(name).length > 0)) return false;
    const isDropped = createDropCheck(part);
    return tables.every(isDropped) || (!/\d/.test(part.path) && part.changed.every(isDropped));
  };
  return new Set(parts.filter(isUndoing));
};

const createDropCheck = ({ dropped }: Part): ((table: ObjectName) => boolean) => {
  const names = new Set(dropped.map(({ name }) => name.toLowerCase()));
  return ({ name }) => names.has(name.toLowerCase());
};

const undoingWord = /(?<![a-z])(?:down|undo|revert|rollbacks?|u(?=\d))(?![a-z])/i;
const wayWord = /(?<![a-z])(?:up|down|do|undo|deploy|revert|rollbacks?|create|drop)(?![a-z])/g;

/**
 * Groups scripts by database. Files that need only their own tables, and have some of those in common, are of different
 * databases. If they have most tables in common, they describe the same one, and numbers in their names show a history,
 * in which a table may be created again.
 */
const findDatabases = <Member extends Part>(parts: readonly Member[]): readonly (readonly Member[])[] => {
  const findMakers = createMakerSearch(parts);
  const last = parts.findLast(({ tables }) => tables.length > 0);
  const files = Map.groupBy(parts, (part) =>
    part.tables.length > 0 ? part : (part.changed.flatMap(findMakers).at(-1) ?? last),
  );
  const countShared = (file: Member | undefined): number =>
    file?.tables.filter((name) => findMakers(name).some((maker) => maker !== file)).length ?? 0;
  const areSeparate =
    !parts.some(({ path }) => /(?:^|[\\/])v?\d/i.test(path)) &&
    parts.some((part) => countShared(part) > 0) &&
    [...files].every(([file, members]) => {
      const isOwn = (name: ObjectName) => {
        const makers = findMakers(name);
        return makers.length === 0 || makers.some((maker) => maker === file);
      };
      const needed = members.flatMap(({ changed, dropped, referred }) => [...changed, ...dropped, ...referred]);
      return countShared(file) <= (file?.tables.length ?? 0) / 2 && needed.every(isOwn);
    });
  return areSeparate ? [...files.values()] : [parts];
};

/**
 * Scripts that change a table come after those that create it, and scripts that also drop it before those that create
 * it again.
 */
const inWorkingOrder = <Member extends Part>(parts: readonly Member[]): readonly Member[] => {
  const findMakers = createMakerSearch(parts);
  const waiting = parts.map((part) => {
    const isDropped = createDropCheck(part);
    const makers = part.changed.filter((name) => !isDropped(name)).map(findMakers);
    return { part, makers: makers.filter((each) => each.length > 0 && !each.includes(part)) };
  });
  const done = new Set<Member>();
  while (waiting.length > 0) {
    const next = waiting.findIndex(({ makers }) => makers.every((each) => each.some((maker) => done.has(maker))));
    // If scripts wait for each other, the first one goes ahead.
    const [chosen] = waiting.splice(Math.max(next, 0), 1);
    if (chosen) done.add(chosen.part);
  }
  return [...done];
};

/**
 * Sorts scripts by name, with V2 before V10. Tables without a number come first, since they are older than the
 * migrations. Everything else without one comes last, such as a view that is created again each time.
 */
const inOrderOfNames = <Member extends Part>(parts: readonly Member[]): readonly Member[] => {
  const { compare } = new Intl.Collator('en', { numeric: true });
  const getNumber = ({ path }: Part): string => /\d.*/.exec(path)?.[0] ?? '';
  const numbered = parts.filter(getNumber).toSorted((one, other) => compare(getNumber(one), getNumber(other)));
  const others = parts.filter((part) => !getNumber(part));
  const isFirst = ({ tables }: Part) => tables.length > 0;
  return [...others.filter(isFirst), ...numbered, ...others.filter((part) => !isFirst(part))];
};

/** The innermost folder that holds all scripts, with the separator behind it. */
export const findFolder = (scripts: readonly Pick<Script, 'path'>[]): string => {
  const [first = '', ...others] = scripts.map(({ path }) => path);
  let shared = first;
  for (const path of others) while (!path.startsWith(shared)) shared = shared.slice(0, -1);
  return shared.replace(/[^\\/]*$/, '');
};
