import { type Document, isScalar, type Pair, parseAllDocuments, visit, YAMLMap, YAMLSeq } from 'yaml';
import { markLongScalar } from '../../common/bson/longNumbers.ts';
import { getPlaceAt } from '../reading/readFailure.ts';
import type { Parsed } from './parseJson.ts';

/** The document of a YAML text, or the list of them where it has several. */
export const parseYaml = (text: string): Parsed => {
  const documents = parseAllDocuments(text, { merge: true, uniqueKeys: false, prettyErrors: false, logLevel: 'error' });
  const values: unknown[] = [];
  for (const document of documents) {
    const [error] = document.errors;
    if (error) return { fault: error.message, place: getPlaceAt(text, error.pos[0]) };

    try {
      const repeated = findRepeatedKey(document);
      if (repeated !== undefined) return { fault: 'Map keys must be unique', place: getPlaceAt(text, repeated) };

      visit(document, { Scalar: markLongScalar, Seq: toPlainMap, Map: toPlainList });
      const value: unknown = document.toJS({ maxAliasCount: 10_000 });
      // An anchor may refer to a value that contains it. Walking through that would never end.
      JSON.stringify(value);
      if (value !== null) values.push(value);
    } catch (thrown) {
      const [fault = ''] = (thrown as Error).message.split('\n');
      return { fault, place: getPlaceAt(text, document.range[0]) };
    }
  }
  return { value: values.length > 1 ? values : values[0] };
};

// The parser would make a Map and a Set of these, which nothing here expects.

/** `!!omap` is a map that is written as a list, since its order counts. */
const toPlainMap = (_: unknown, list: YAMLSeq): YAMLMap | undefined => {
  if (list.tag !== 'tag:yaml.org,2002:omap') return undefined;
  const map = new YAMLMap();
  map.items = list.items as Pair[];
  return map;
};

/** `!!set` is a list of different values that is written as the keys of a map. */
const toPlainList = (_: unknown, map: YAMLMap): YAMLSeq | undefined => {
  if (map.tag !== 'tag:yaml.org,2002:set') return undefined;
  const list = new YAMLSeq();
  list.items = map.items.map(({ key }) => key);
  return list;
};

/** The offset of a repeated key. The parser's own check compares each key with all before it, which is slow. */
const findRepeatedKey = (document: Document): number | undefined => {
  let offset: number | undefined;
  visit(document, {
    Map: (_, { items }) => {
      const seen = new Set<unknown>();
      for (const { key } of items) {
        if (!isScalar(key)) continue;
        if (seen.has(key.value)) offset ??= key.range?.[0];
        seen.add(key.value);
      }
    },
  });
  return offset;
};
