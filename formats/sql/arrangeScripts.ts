import type { DdlCommand } from './commands/commands.ts';
import { isSameName, type ObjectName } from './commands/namedObjects.ts';
import { nameOf } from './commands/script.ts';

export interface Script {
  readonly path: string;
  readonly commands: readonly DdlCommand[];
}

export interface ArrangedScripts<Member> {
  /** The scripts of each are one, in an order in which they can run. */
  readonly databases: readonly (readonly Member[])[];
  /** Migration tools keep scripts that take back what the others do. */
  readonly undoing: readonly Member[];
}

/** Migrations change in one file what another one has created, and projects keep a file for each table. */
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
  /** From the folder on that all share. */
  readonly path: string;
  readonly tables: readonly ObjectName[];
  readonly views: readonly ObjectName[];
  readonly dropped: readonly ObjectName[];
  readonly changed: readonly ObjectName[];
  /** By foreign keys, which may come before the table that they lead to. */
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

/** Finds the scripts that create a table or a view. One that is named without its schema may be in any. */
const createMakerSearch = <Member extends Part>(parts: readonly Member[]) => {
  const all = parts.flatMap((part) => [...part.tables, ...part.views].map((made) => ({ made, part })));
  const byName = Map.groupBy(all, ({ made }) => made.name.toLowerCase());
  return ({ schemaName, name }: ObjectName): readonly Member[] =>
    (byName.get(name.toLowerCase()) ?? [])
      .filter(({ made }) => !schemaName || !made.schemaName || isSameName(made.schemaName, schemaName))
      .map(({ part }) => part);
};

/**
 * Such a script brings nothing of its own, and is called like one that it takes back: `U1__a.sql` for `V1__a.sql`,
 * `a/down.sql` for `a/up.sql`. Or it drops all that there is, or only drops, and has no number that says when.
 */
const findUndoing = <Member extends Part>(parts: readonly Member[]): ReadonlySet<Member> => {
  const isNamedSo = ({ path }: Part) => undoingWord.test(path);
  // The innermost name that says more than the way: "0001_a" of "rollback/0001_a.sql", "a" of "a/down.sql".
  const getSubject = ({ path }: Part) =>
    path
      .toLowerCase()
      .replace(/\.\w+$/, '')
      // Behind a version, there may be anything.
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
 * Files that need nothing but their own tables, and have some of them in common, are of several databases. With most in
 * common they tell of the same one, and numbers in front tell of a history, in which a table may also be made anew.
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

/** What changes a table waits for it. What also drops it makes room for one that is yet to come. */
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
    // Of those that wait for each other, the first goes ahead.
    const [chosen] = waiting.splice(Math.max(next, 0), 1);
    if (chosen) done.add(chosen.part);
  }
  return [...done];
};

/**
 * Whoever lists the files of a folder gets V10 before V2. Tables without a number were there before the migrations, and
 * all else without one, such as a view that is made anew each time, runs after them.
 */
const inOrderOfNames = <Member extends Part>(parts: readonly Member[]): readonly Member[] => {
  const { compare } = new Intl.Collator('en', { numeric: true });
  const getNumber = ({ path }: Part): string => /\d.*/.exec(path)?.[0] ?? '';
  const numbered = parts.filter(getNumber).toSorted((one, other) => compare(getNumber(one), getNumber(other)));
  const others = parts.filter((part) => !getNumber(part));
  const isFirst = ({ tables }: Part) => tables.length > 0;
  return [...others.filter(isFirst), ...numbered, ...others.filter((part) => !isFirst(part))];
};

/** The innermost that holds them all, with the sign behind it. */
export const findFolder = (scripts: readonly Pick<Script, 'path'>[]): string => {
  const [first = '', ...others] = scripts.map(({ path }) => path);
  let shared = first;
  for (const path of others) while (!path.startsWith(shared)) shared = shared.slice(0, -1);
  return shared.replace(/[^\\/]*$/, '');
};
