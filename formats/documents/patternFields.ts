import { distance } from 'fastest-levenshtein';
import { escapeExpression } from '../../common/escape.ts';
import { createShape, mergeShape, type Shape, type Variant } from './shapes.ts';

export interface PatternOptions {
  /** Keys that differ in at most this many characters may be one pattern. */
  readonly patternDetectionDistance: number;
  /** Whether keys that differ only in their numbers may be one pattern, however different the numbers are. */
  readonly combineSimilarPatterns: boolean;
}

/** Keys that would become one pattern field. */
export interface PatternExample {
  readonly path: string;
  readonly keys: readonly string[];
  readonly pattern: string;
}

export const defaultPatternOptions: PatternOptions = { patternDetectionDistance: 2, combineSimilarPatterns: true };

/** The shape with one pattern field for each group of keys that are data, and the first such group. */
export const optimizePatternFields = (
  root: Shape,
  name: string,
  options: PatternOptions,
): { readonly shape: Shape; readonly example: PatternExample } | undefined => {
  let example: PatternExample | undefined;

  const convertShape = (shape: Shape, path: string): Shape => ({
    ...shape,
    variants: new Map([...shape.variants].map(([key, variant]) => [key, convertVariant(variant, path)])),
  });
  const convertVariant = ({ fields, items, ...variant }: Variant, path: string): Variant => ({
    ...variant,
    ...(items && { items: convertShape(items, path) }),
    ...(fields && { fields: convertFields(fields, path) }),
  });
  const convertFields = (fields: ReadonlyMap<string, Shape>, path: string): Map<string, Shape> => {
    const joined = new Map<string, Shape>();
    for (const { keys, shapes, pattern } of getClusters(fields, options)) {
      const [key = ''] = keys;
      if (pattern === undefined) {
        joined.set(key, shapes[0] ?? createShape());
        continue;
      }
      example ??= { path, keys: keys.slice(0, 5), pattern };
      joined.set(pattern, shapes.reduce(mergeShape, joined.get(pattern) ?? { ...createShape(), sampleName: key }));
    }
    return new Map([...joined].map(([key, shape]) => [key, convertShape(shape, `${path}.${key}`)]));
  };

  const shape = convertShape(root, name);
  return example && { shape, example };
};

interface Cluster {
  readonly keys: string[];
  readonly shapes: Shape[];
  readonly pattern?: string;
}

const getClusters = (fields: ReadonlyMap<string, Shape>, options: PatternOptions): readonly Cluster[] => {
  const keys = [...fields.keys()];
  const idPattern = keys.length > 1 && idPatterns.find((pattern) => keys.every((key) => pattern.test(key)));
  if (idPattern) return [{ keys, shapes: [...fields.values()], pattern: idPattern.source }];

  const clusters: Cluster[] = [];
  const open: Cluster[] = [];
  const byNumbering = new Map<string, Cluster>();
  for (const [key, shape] of fields) {
    const content = getContent(shape);
    const numbering = withNumbersOpen(key);
    const numbered = options.combineSimilarPatterns ? byNumbering.get(numbering) : undefined;
    const fits = (cluster: Cluster): boolean =>
      (cluster === numbered || isNear(key, cluster, options)) && hasSimilarContent(cluster, content);
    const similar = content && [...(numbered ? [numbered] : []), ...open].find(fits);
    const cluster = similar ?? { keys: [], shapes: [] };
    cluster.keys.push(key);
    cluster.shapes.push(shape);
    if (similar) continue;

    clusters.push(cluster);
    if (content) byNumbering.set(numbering, cluster);
    // Each key is compared with every open cluster. A document with this many different keys has names, not data.
    if (content && open.length < 200) open.push(cluster);
  }
  return clusters.map((cluster) =>
    cluster.keys.length > 1 ? { ...cluster, pattern: toPattern(cluster.keys) } : cluster,
  );
};

const idPatterns = [
  /^[0-9a-fA-F]{24}$/,
  /^[0-9a-fA-F]{8}(-[0-9a-fA-F]{4}){3}-[0-9a-fA-F]{12}$/,
  /^[0-9]+$/,
  /^[0-9]{4}-[0-9]{2}(-[0-9]{2})?$/,
  /^[0-9a-fA-F]{16,}$/,
];

/** The fields of a document, or of the documents in an array. Plain values have none, and stay alone. */
const getContent = ({ variants }: Shape): ReadonlyMap<string, Shape> | undefined =>
  (variants.get('document') ?? variants.get('array')?.items?.variants.get('document'))?.fields;

const isNear = (key: string, { keys: [other = ''] }: Cluster, options: PatternOptions): boolean => {
  // "get" and "put" differ in only two letters, and have nothing in common.
  const allowed = Math.min(options.patternDetectionDistance, Math.floor(Math.min(key.length, other.length) / 2));

  return Math.abs(key.length - other.length) <= allowed && distance(key, other) <= allowed;
};

const hasSimilarContent = ({ shapes: [shape] }: Cluster, content: ReadonlyMap<string, Shape> | undefined): boolean => {
  const known = shape && getContent(shape);
  if (!known || !content) return false;

  const shared = [...content.keys()].filter((name) => known.has(name)).length;
  return shared * 2 >= Math.max(content.size, known.size);
};

const toPattern = (keys: readonly string[]): string => {
  const [first = ''] = keys;
  if (keys.every((key) => withNumbersOpen(key) === withNumbersOpen(first))) return `^${withNumbersOpen(first)}$`;

  const shortest = Math.min(...keys.map(({ length }) => length));
  let front = 0;
  while (front < shortest && keys.every((key) => key[front] === first[front])) front += 1;
  let back = 0;
  while (front + back < shortest && keys.every((key) => key.at(-1 - back) === first.at(-1 - back))) back += 1;

  const middle = front + back === shortest ? '.*' : '.+';
  return `^${escapeExpression(first.slice(0, front))}${middle}${escapeExpression(first.slice(first.length - back))}$`;
};

const withNumbersOpen = (key: string): string => escapeExpression(key).replace(/\d+/g, '[0-9]+');
