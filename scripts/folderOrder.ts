import { readFileSync } from 'node:fs';
import { join, posix } from 'node:path';

/** The order is in a JSON file, so that setup.js can read it, too. */
export const topOrder: readonly string[] = JSON.parse(readFileSync(join(import.meta.dirname, 'topOrder.json'), 'utf8'));

/** All other folders of `ui/` are features, which come between these and `app`. */
const belowFeatures = ['look', 'host', 'store', 'frame', 'editing', 'lifecycle'];

/** A format with an order of its own. The files beside these folders put them together. */
const alterScripts = {
  path: 'formats/sql/writing/alter/',
  order: ['common', 'change', 'tables', 'lossless', 'statements'],
};

export interface SourceFile {
  readonly path: string;
  readonly text: string;
}

/**
 * Finds imports against the order, and circles among the features and among the formats. Returns a message for each.
 */
export const findWrongImports = (files: readonly SourceFile[]): readonly string[] => {
  const faults: string[] = [];
  const ties = new Map<string, Map<string, string>>();
  for (const { path, text } of files.filter((file) => getRank(file.path) < Infinity)) {
    for (const [, written = ''] of text.matchAll(/(?:from |import |import\(|declare module )'(\.[^']+)'/g)) {
      const imported = posix.join(posix.dirname(path), written);
      const own = getFolder(path);
      const other = getFolder(imported);
      if (imported.startsWith('build/') || imported === 'package.json') continue;
      if (getRank(imported) > getRank(path) || isLaterInAlterScripts(imported, path))
        faults.push(`${path} imports ${imported}, which stands after it`);
      else if (own !== other) ties.set(own, (ties.get(own) ?? new Map()).set(other, path));
    }
  }
  return [...faults, ...findCircles(ties)];
};

const getFolder = (path: string): string => /^(ui|formats)\/[^/]+(?=\/)|^[^/]+/.exec(path)?.[0] ?? path;

const getRank = (path: string): number => {
  const [top = '', inner = ''] = path.split('/');
  if (!topOrder.includes(top)) return Infinity;
  const inUi = belowFeatures.includes(inner)
    ? belowFeatures.indexOf(inner)
    : belowFeatures.length + Number(inner === 'app');
  return topOrder.indexOf(top) * 100 + (top === 'ui' ? inUi : 0);
};

const isLaterInAlterScripts = (imported: string, path: string): boolean => {
  const { path: folder, order } = alterScripts;
  if (![imported, path].every((each) => each.startsWith(folder))) return false;
  const [other = 0, own = 0] = [imported, path].map((each) => {
    const place = order.indexOf(each.slice(folder.length).split('/')[0] ?? '');
    return place < 0 ? order.length : place;
  });
  return other > own;
};

const findCircles = (ties: ReadonlyMap<string, ReadonlyMap<string, string>>): readonly string[] => {
  const circles: string[] = [];
  const done = new Set<string>();
  const visit = (folder: string, way: readonly (readonly [folder: string, file: string])[]): void => {
    const start = way.findIndex(([passed]) => passed === folder);
    if (start >= 0)
      circles.push(
        `Folders import each other: ${way
          .slice(start)
          .map(([, file]) => file)
          .join(' → ')} → ${folder}`,
      );
    if (start >= 0 || done.has(folder)) return;
    for (const [other, file] of ties.get(folder) ?? []) visit(other, [...way, [folder, file]]);
    done.add(folder);
  };
  for (const folder of ties.keys()) visit(folder, []);
  return circles;
};
