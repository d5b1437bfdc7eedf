import type { Place } from '../reading/readFailure.ts';
import { endLastStatement } from './parseDdl.ts';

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
 * Migrations change in one file what another one has created, and some exports have a file for keys and one for indexes.
 * Such files are one script, in an order in which they can run. Nothing where each of them stands for itself.
 */
export const joinScripts = (scripts: readonly Script[]): JoinedScripts | undefined => {
  const parts = inNumberedOrder(scripts).map(describeScript);
  const createdByAll = new Set(parts.flatMap(({ created }) => [...created]));
  if (!parts.some(({ changed }) => changed.some((name) => createdByAll.has(name)))) return undefined;

  const created = new Set<string>();
  const ends: { readonly path: string; readonly from: number }[] = [];
  const texts: string[] = [];
  let from = 0;
  while (parts.length > 0) {
    const isReady = ({ changed }: ScriptPart) => changed.every((name) => created.has(name) || !createdByAll.has(name));
    const [next] = parts.splice(Math.max(parts.findIndex(isReady), 0), 1);
    if (!next) break;
    for (const name of next.created) created.add(name);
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

interface ScriptPart extends Script {
  readonly created: ReadonlySet<string>;
  /** Tables that it changes, and doesn't create itself. */
  readonly changed: readonly string[];
}

const describeScript = ({ path, text }: Script): ScriptPart => {
  const list = (pattern: RegExp) => [...text.matchAll(pattern)].map(([, name = '']) => getLastName(name));
  const created = new Set(list(creation));
  return { path, text, created, changed: list(change).filter((name) => !created.has(name)) };
};

/** Whoever lists the files of a folder gets V10 before V2. Other names tell no order, and stay as they were given. */
const inNumberedOrder = (scripts: readonly Script[]): readonly Script[] => {
  const [first = '', ...others] = scripts.map(({ path }) => path);
  let shared = first.length;
  for (const path of others) while (!path.startsWith(first.slice(0, shared))) shared -= 1;
  const start = first.slice(0, shared).replace(/\d+$/, '').length;
  if (!scripts.every(({ path }) => /^\d/.test(path.slice(start)))) return scripts;
  return scripts.toSorted((one, other) => one.path.localeCompare(other.path, 'en', { numeric: true }));
};

const getLastName = (path: string): string =>
  (/[^.\s"`[\]]+["`\]]?$/.exec(path)?.[0] ?? path).replace(/["`\]]$/, '').toLowerCase();

const name = '(?:"[^"\\n]+"|`[^`\\n]+`|\\[[^\\]\\n]+\\]|[\\w$#@\\u0080-\\uffff]+)';
const path = `(${name}(?:\\.${name}){0,2})`;
const creation = new RegExp(`(?<=^|;)[ \\t]*create [a-z \\t]{0,40}?table (?:if not exists )?${path}`, 'gim');
/** With IF EXISTS, a dump drops what its server may have. */
const change = new RegExp(
  '(?<=^|;)[ \\t]*(?:alter table (?:if exists )?(?:only )?|drop table (?!if exists )|comment on table |' +
    `create (?:[a-z]+ ){0,4}?index [^;(]{0,200}?\\son\\s+(?:only )?)${path}`,
  'gim',
);
