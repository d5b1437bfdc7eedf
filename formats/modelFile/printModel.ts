import { mapBreathing, type Breathe } from '../../common/breathe.ts';
import { isRounded, markLongNumber, printLongNumbers } from '../../common/bson/longNumbers.ts';
import { memoize } from '../../common/memoize.ts';
import { mapValues } from '../../common/records.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { IdToNameHashTable, Model } from '../../model/model.ts';
import { definitionBlocks, getTopItems, itemLists } from '../../model/modelParts.ts';
import { isRecord, omit } from '../../model/objects.ts';
import { listNames } from '../../modelling/items/idToNames.ts';
import { nameInFile, writeIdKeys } from './idKeys.ts';
import { getTextInFile } from './parseEntries.ts';
import { getModelSources } from '../../modelling/lineage/sources.ts';

export interface ItemPrinter {
  /** An entry of one of the model's lists. */
  readonly printItem: (item: object) => Pieces;
  readonly printDefinition: (definition: Field) => string;
  /** A definition that belongs to one item, as a document has them. */
  readonly printOwnDefinition: (definition: Field) => string;
}

/**
 * The text of a model's file, with an indentation of four blanks, as other programs expect and compare it. The entries
 * of the model's lists, and its definitions, are printed one by one, and keep their text until they change: so a backup
 * of a large model takes no noticeable time. The text comes in chunks, since joining them would take long.
 */
export const printModel = (
  file: Model,
  { printItem, printDefinition }: ItemPrinter,
  /** The names of objects that the model only refers to, as a delta does. */
  namesOfOthers: IdToNameHashTable = {},
): readonly string[] => {
  const printBlock = (block: object): Pieces =>
    enclose(
      '{}',
      printMembers(block, (key, value) =>
        key === 'properties' ? enclose('[]', (value as readonly Field[]).map(printDefinition), 2) : [print(value, 2)],
      ),
      1,
    );
  const members = printMembers(file, (key, value) => {
    if (Array.isArray(value) && itemLists.some((name) => name === key)) return enclose('[]', value.map(printItem), 1);
    return isRecord(value) && definitionBlocks.some((name) => name === key) ? printBlock(value) : [print(value, 1)];
  });
  const sources = getModelSources(file).map(({ id, sourceName }) => ({ id, name: sourceName }));
  const others = Object.entries(namesOfOthers).map(([id, name]) => ({ id, name }));
  const names = [...getNamedItems(file), ...sources, ...others].map(printNames).filter(Boolean);

  return toChunks(enclose('{}', [...members, ['"idToNameHashTable": ', ...enclose('{}', names, 1)]], 0));
};

/** Prints the entries of a model in slices, so that `printModel` finds most of them done. */
export const printItemsAhead = async (
  model: Model,
  { printItem, printDefinition, printOwnDefinition }: ItemPrinter,
  breathe: Breathe,
): Promise<void> => {
  const items = itemLists.flatMap((name): readonly object[] => model[name] ?? []);
  await mapBreathing(items.flatMap(getOwnDefinitions), printOwnDefinition, breathe);
  await mapBreathing(items, printItem, breathe);
  await mapBreathing(
    definitionBlocks.flatMap((name) => model[name]?.properties ?? []),
    printDefinition,
    breathe,
  );
  await mapBreathing(getNamedItems(model), printNames, breathe);
};

/** @param adapt gives an entry its form in files */
export const createItemPrinter = (adapt: (item: TreeItem) => TreeItem): ItemPrinter => {
  const createDefinitionPrinter = (level: number) =>
    memoize((definition: Field) => {
      const [adapted] = adapt({ id: '', properties: [definition] }).properties ?? [];
      return print(adapted, level) ?? 'null';
    });
  const printOwnDefinition = createDefinitionPrinter(ownDefinitionLevel);
  const printItem = (item: object): Pieces => {
    // After a merge, most entries are still the very objects that were read.
    const textInFile = getTextInFile(item);
    if (textInFile !== undefined) return [textInFile];
    const own = getOwnDefinitions(item);
    if (own.length === 0) return [print(adapt(item as TreeItem), 2) ?? 'null'];

    const { definitions } = item as TreeItem;
    const emptied = { ...item, definitions: { ...definitions, properties: [] } } as unknown as TreeItem;
    const [before, after] = cutAtOwnDefinitions(print(adapt(emptied), 2) ?? '');
    return [before, ...enclose('[]', own.map(printOwnDefinition), ownDefinitionLevel - 1), after];
  };

  return { printItem: memoize(printItem), printDefinition: createDefinitionPrinter(3), printOwnDefinition };
};

/** They can be most of a document, so they are printed one by one as well. */
const getOwnDefinitions = (item: object): readonly Field[] => (item as TreeItem).definitions?.properties ?? [];

const ownDefinitionLevel = 5;

/** The text of an item before and after the empty list of its definitions. Within values, no line begins. */
const cutAtOwnDefinitions = (text: string): readonly [string, string] => {
  const block = text.indexOf(`\n${indentOf(3)}"definitions": {`);
  const list = `\n${indentOf(4)}"properties": []`;
  const end = text.indexOf(list, block) + list.length;
  return [text.slice(0, end - '[]'.length), text.slice(end)];
};

type Pieces = readonly (string | undefined)[];

const printMembers = (record: object, printValue: (key: string, value: unknown) => Pieces): readonly Pieces[] =>
  Object.entries(record).flatMap(([key, value]): readonly Pieces[] => {
    const [first, ...others] = value === undefined ? [] : printValue(key, value);
    return first === undefined ? [] : [[`${JSON.stringify(nameInFile(key))}: ${first}`, ...others]];
  });

/** A list or a record of these entries, each on lines of its own. */
const enclose = (brackets: '[]' | '{}', entries: readonly (string | Pieces)[], level: number): Pieces => {
  if (entries.length === 0) return [brackets];
  const lineEnd = `\n${indentOf(level + 1)}`;

  return [
    brackets[0],
    ...entries.flatMap((entry, index) => [index === 0 ? lineEnd : `,${lineEnd}`, entry].flat()),
    `\n${indentOf(level)}${brackets[1]}`,
  ];
};

/** The memory for longer texts isn't reused, so making and sending them takes much longer. */
const chunkLength = 100_000;

/** Adds texts with a plus, which copies nothing until the sum is read, unlike `join`. */
const toChunks = (pieces: Pieces): readonly string[] => {
  const chunks: string[] = [];
  let chunk = '';
  for (const piece of pieces) {
    if (chunk.length > chunkLength) {
      chunks.push(chunk);
      chunk = '';
    }
    chunk += piece ?? '';
  }
  return [...chunks, chunk];
};

const indentOf = (level: number): string => '    '.repeat(level);

/** Prints a value inside of lists and cuts it out of them, which is much faster than indenting the text afterwards. */
const print = (value: unknown, level: number): string | undefined => {
  if (value === undefined) return undefined;
  const printInside = (inner: unknown): string => JSON.stringify(putInLists(inner, level), null, 4);
  const frame = printInside(0);
  const start = frame.indexOf('0');
  const printed = (content: unknown): string => printInside(content).slice(start, start + 1 - frame.length);
  const content = writeIdKeys(value);
  const text = printed(content);

  return printLimits(longDigits.test(text) ? printLongNumbers(printed(markValues(content))) : text);
};

const putInLists = (value: unknown, depth: number): unknown => (depth === 0 ? value : putInLists([value], depth - 1));

/** Few items have such numbers, and only those are printed twice. Some ids have no other letter than "e". */
const longDigits = /"(?!\w{8}-\w{4}-)-?\d[\d.eE+-]{15,}"/;

/** Marks the values of a numeric field, so that other programs don't take them for texts. */
const markValues = (value: unknown): unknown => {
  if (Array.isArray(value)) return value.map(markValues);
  if (!isRecord(value)) return value;

  const isOfNumbers = numericTypes.has(value['type']);
  return mapValues(value, (member, key) => {
    if (!isOfNumbers || !valueKeys.has(key)) return markValues(member);
    return Array.isArray(member) ? member.map(markDigits) : markDigits(member);
  });
};

/** A text with blanks or zeros in front wasn't a number. */
const markDigits = (value: unknown): unknown => {
  const marked = markLongNumber(value);
  return marked?.endsWith(String(value)) ? marked : value;
};

const numericTypes: ReadonlySet<unknown> = new Set(['numeric', 'number', 'integer']);
const valueKeys: ReadonlySet<string> = new Set(['default', 'sample', 'enum', 'const', 'examples']);

/** In files, limits are numbers. In memory, those that JavaScript would round are texts. */
const printLimits = (text: string): string =>
  text.replace(
    /("(?:(?:exclusiveM|m)(?:in|ax)imum|multipleOf|divisibleBy)": )"(-?\d[\d.eE+-]*)"/g,
    (whole, key: string, digits: string) => (isRounded(digits) ? key + digits : whole),
  );

/** All items whose names are printed one by one, in the order of the file. */
const getNamedItems = (model: Model): readonly TreeItem[] =>
  getTopItems(model).flatMap((item) => [withoutOwnDefinitions(item), ...getOwnDefinitions(item)]);

const withoutOwnDefinitions = memoize((item: TreeItem): TreeItem =>
  getOwnDefinitions(item).length > 0 ? omit(item, ['definitions']) : item,
);

/** The names of an item and of everything below it, by id. */
const printNames = memoize((item: TreeItem): string =>
  listNames([item])
    .map(([id, name]) => `${JSON.stringify(id)}: ${JSON.stringify(name)}`)
    .join(`,\n${indentOf(2)}`),
);
