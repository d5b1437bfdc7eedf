import { memoize } from '../../common/memoize.ts';
import type { Place } from '../reading/readFailure.ts';
import { endLastStatement } from './parseDdl.ts';
import { withoutUndoingSection } from './undoingSection.ts';

export interface Script {
  readonly path: string;
  readonly text: string;
}

export interface JoinedScripts {
  readonly text: string;
  /** Where a line of the text comes from. */
  readonly locate: (place: Place) => Place;
}

/**
 * Migration tools keep scripts that take back what the others do. They are known by their names, if they bring no table
 * or view of their own, and others by dropping all that there is.
 */
export const findUndoingScripts = (scripts: readonly Script[]): ReadonlySet<string> => {
  const parts = scripts.map(describeScript);
  const isNamedSo = ({ path }: Script) => undoingName.test(path);
  const created = new Set(parts.flatMap((part) => (isNamedSo(part) ? [] : [...part.created])));
  const views = new Set(parts.flatMap((part) => (isNamedSo(part) ? [] : [...part.views])));
  if (created.size === 0) return new Set();

  const isUndoing = (part: ScriptPart) =>
    isNamedSo(part)
      ? [...part.created].every((name) => created.has(name)) && [...part.views].every((name) => views.has(name))
      : part.created.size + part.views.size === 0 && [...created].every((name) => part.dropped.has(name));
  return new Set(parts.filter(isUndoing).map(({ path }) => path));
};

const undoingName =
  /(?:^|[\\/])(?:(?:down|undo|rollbacks?|revert)[\\/][^\\/]*|u\d[\w.]*?__[^\\/]*|(?!v\d[\w.]*__)(?:[^\\/]*[._-])?(?:down|undo|rollback|revert)\.\w+|(?:drop|undo|rollback|revert)[._-][^\\/]*)$/i;

/**
 * Migrations change in one file what another one has created, and some exports have a file for keys and one for indexes.
 * Such files are one script, in an order in which they can run. Nothing where each of them stands for itself.
 */
export const joinScripts = (scripts: readonly Script[]): JoinedScripts | undefined => {
  const parts = inNumberedOrder(scripts).map(describeScript);
  const createdByAll = new Set(parts.flatMap(({ created }) => [...created]));
  if (!parts.some(({ changed }) => changed.some((name) => createdByAll.has(name)))) return undefined;

  const pathsOfAll = new Set(parts.flatMap(({ createdPaths }) => [...createdPaths]));
  const created = new Set<string>();
  const ends: { readonly path: string; readonly from: number }[] = [];
  const texts: string[] = [];
  let from = 0;
  while (parts.length > 0) {
    // What drops tables that aren't there yet makes room for them.
    const isReady = ({ changed, changedPaths, dropped }: ScriptPart) =>
      changed.every((name) => created.has(name) || dropped.has(name) || !createdByAll.has(name)) &&
      // Several schemas may have a table of that name.
      changedPaths.every((path) => created.has(path) || dropped.has(getLastName(path)) || !pathsOfAll.has(path));
    const [next] = parts.splice(Math.max(parts.findIndex(isReady), 0), 1);
    if (!next) break;
    for (const name of [...next.created, ...next.createdPaths]) created.add(name);
    const text = endLastStatement(next.text);
    ends.push({ path: next.path, from });
    texts.push(text);
    from += text.split('\n').length;
  }
  const locate = (place: Place): Place => {
    const { line } = place;
    const script = line === undefined ? undefined : ends.findLast((each) => each.from < line);
    return script && line !== undefined ? { ...place, file: script.path, line: line - script.from } : place;
  };
  return { text: texts.join('\n'), locate };
};

/** Folders that change nothing but their own tables, and have tables in common, are of several databases. */
export const findDatabases = (scripts: readonly Script[]): readonly (readonly Script[])[] => {
  const folders = [...Map.groupBy(scripts.map(describeScript), ({ path }) => path.replace(/[^\\/]*$/, ''))];
  const databases = folders.map(([, parts]) => ({
    parts,
    created: new Set(parts.flatMap(({ createdPaths }) => [...createdPaths])),
    names: new Set(parts.flatMap(({ created }) => [...created])),
  }));
  const all = databases.flatMap(({ created }) => [...created]);
  const isSeparate =
    new Set(all).size < all.length &&
    databases.every(({ parts, names }) => parts.every(({ changed }) => changed.every((name) => names.has(name)))) &&
    // One inside of the other has the history of the same tables.
    folders.every(([folder]) => folders.every(([other]) => other === folder || !other.startsWith(folder)));
  return isSeparate ? databases.map(({ parts }) => parts) : [scripts];
};

interface ScriptPart extends Script {
  readonly created: ReadonlySet<string>;
  readonly views: ReadonlySet<string>;
  /** Tables that it changes, and doesn't create itself. */
  readonly changed: readonly string[];
  readonly dropped: ReadonlySet<string>;
  /** With their schemas, as far as the script names these. */
  readonly createdPaths: ReadonlySet<string>;
  readonly changedPaths: readonly string[];
}

/** Each question above needs it, and scripts may have hundreds of megabytes together. */
const describeScript = memoize(({ path, text: script }: Script): ScriptPart => {
  const text = withoutUndoingSection(script);
  const list = (pattern: RegExp) =>
    [...text.matchAll(pattern)].map(([, each = '']) => each.replaceAll(/["`[\]]/g, '').toLowerCase());
  const createdPaths = new Set(list(creation));
  const created = new Set([...createdPaths].map(getLastName));
  const changes = list(change);
  return {
    path,
    text,
    created,
    createdPaths,
    views: new Set(list(viewCreation).map(getLastName)),
    dropped: new Set(list(drop).flatMap((names) => names.split(',').map(getLastName))),
    changed: changes.map(getLastName).filter((name) => !created.has(name)),
    changedPaths: changes.filter((each) => !createdPaths.has(each)),
  };
});

/** Whoever lists the files of a folder gets V10 before V2. Other names tell no order, and stay as they were given. */
const inNumberedOrder = (scripts: readonly Script[]): readonly Script[] => {
  const getVersion = ({ path }: Script) => /(?:^|[\\/])(v\d[^\\/]*)$/i.exec(path)?.[1] ?? '';
  // What has no version, such as a view that is made anew each time, runs after all that have one.
  const versioned = scripts.filter(getVersion);
  if (versioned.length > 0) {
    versioned.sort((one, other) => getVersion(one).localeCompare(getVersion(other), 'en', { numeric: true }));
    return [...versioned, ...scripts.filter((script) => !getVersion(script))];
  }
  const [first = '', ...others] = scripts.map(({ path }) => path);
  let shared = first.length;
  for (const path of others) while (!path.startsWith(first.slice(0, shared))) shared -= 1;
  const start = first.slice(0, shared).replace(/\d+$/, '').length;
  if (!scripts.every(({ path }) => /^\d/.test(path.slice(start)))) return scripts;
  return scripts.toSorted((one, other) => one.path.localeCompare(other.path, 'en', { numeric: true }));
};

const getLastName = (path: string): string => path.slice(path.lastIndexOf('.') + 1).trim();

const name = '(?:"[^"\\n]+"|`[^`\\n]+`|\\[[^\\]\\n]+\\]|[\\w$#@\\u0080-\\uffff]+)';
const path = `(${name}(?:\\.${name}){0,2})`;
const creation = new RegExp(
  `(?<=^|;|\\*/)[ \\t]*create [a-z \\t]{0,40}?table\\s+(?:if\\s+not\\s+exists\\s+)?${path}`,
  'gim',
);
const viewCreation = new RegExp(
  `(?<=^|;|\\*/)[ \\t]*create [^;(\\n]{0,120}?\\bview\\s+(?:if\\s+not\\s+exists\\s+)?${path}`,
  'gim',
);
/** With IF EXISTS, a dump drops what its server may have. */
const change = new RegExp(
  '(?<=^|;)[ \\t]*(?:alter table (?:if exists )?(?:only )?|drop table (?!if exists )|comment on table |' +
    `create (?:[a-z]+ ){0,4}?index [^;(]{0,200}?\\son\\s+(?:only )?)${path}`,
  'gim',
);
const drop = new RegExp(`(?<=^|;)[ \\t]*drop table (?:if exists )?(${path}(?:\\s*,\\s*${path})*)`, 'gim');
