import type { PropertyDescriptor } from '../../../config/descriptors/propertyDescriptor.ts';
import { getConfigStructureByItemAndCategory } from '../../../config/levels/itemProperties.ts';
import { memoize, rememberLast } from '../../../common/memoize.ts';
import { filterRows } from '../rows/filterRows.ts';
import { getRowName, getRowType, type RowReader } from '../rows/rowTexts.ts';
import { createSearchExpression, matches, type SearchOptions } from './searchExpression.ts';
import { createRowList, toPiece, type RowList, type RowPiece } from '../rows/rowList.ts';
import type { TreeRow } from '../rows/treeRow.ts';

type SearchCategory = 'all' | 'dataTypes' | 'properties';

export interface Search extends SearchOptions {
  /** What is searched: the names of all objects, the types of fields, or what properties say. */
  readonly category: SearchCategory;
}

export const noSearch: Search = {
  text: '',
  isCaseSensitive: false,
  isCompleteWord: false,
  isRegExp: false,
  position: 'anywhere',
  category: 'all',
};

export interface Findings {
  /** What was found, with the rows that lead to it. */
  readonly rows: RowList;
  readonly exactMatchedItems: readonly TreeRow[];
  /** By row key: the properties that matched, when those were searched. */
  readonly exactMatchedPropertiesMap: ReadonlyMap<string, readonly PropertyDescriptor[]>;
}

/** Nothing while there is nothing to look for. */
export const searchData = (list: RowList, reader: RowReader, search: Search): Findings | undefined => {
  if (search.text.trim() === '') return undefined;

  const expression = createSearchExpression(search);
  const exactMatchedPropertiesMap = new Map<string, readonly PropertyDescriptor[]>();
  const isMatch = (row: TreeRow): boolean => {
    if (!expression || !row.selection) return false;
    if (search.category === 'dataTypes') return matches(expression, getRowType(reader, row));
    if (search.category === 'all') return matches(expression, getRowName(reader, row));

    const properties = findMatchedProperties(reader, row, expression);
    if (properties.length > 0) exactMatchedPropertiesMap.set(row.key, properties);
    return properties.length > 0;
  };

  const question = getQuestion(search, reader.target, reader.displayName, reader.enableAbbreviationMode);
  const found = filterRows(list, {
    isMatch,
    mayHold: (piece) => fruitless.get(piece) !== question,
    onFruitless: (piece) => piece.owner && fruitless.set(piece, question),
  });

  return { rows: createRowList([toPiece(found.rows)]), exactMatchedItems: found.matches, exactMatchedPropertiesMap };
};

/** The pieces without a match, by what was asked: while a person edits what was found, the rest isn't searched again. */
const fruitless = new WeakMap<RowPiece, object>();
const getQuestion = rememberLast((..._parts: readonly unknown[]): object => ({}));

const findMatchedProperties = (
  { target }: RowReader,
  { item, selection }: TreeRow,
  expression: RegExp,
): readonly PropertyDescriptor[] => {
  if (!selection) return [];

  const descriptors = getTextProperties(
    getConfigStructureByItemAndCategory({ target, item, category: selection.category }),
  );
  return Object.entries(item).flatMap(([keyword, value]) => {
    const descriptor = descriptors.get(keyword);
    const isText = typeof value === 'string' || typeof value === 'number';
    return descriptor && isText && matches(expression, String(value)) ? [descriptor] : [];
  });
};

/** The properties that hold what a person wrote. Others hold ids, or a choice that only the pane puts into words. */
const getTextProperties = memoize(
  (descriptors: readonly PropertyDescriptor[]): ReadonlyMap<string, PropertyDescriptor> =>
    new Map(
      descriptors.flatMap((descriptor) =>
        descriptor.fieldKeyword && writtenTypes.has(descriptor.fieldType) && !names.has(descriptor.fieldKeyword)
          ? [[descriptor.fieldKeyword, descriptor] as const]
          : [],
      ),
    ),
);

const writtenTypes: ReadonlySet<string> = new Set(['text', 'details', 'numeric', 'editableLink', 'coupled']);
const names: ReadonlySet<string> = new Set(['name', 'code', 'collectionName', 'modelName', 'displayName']);
