import type { PropertyDescriptor } from '../../../config/descriptors/propertyDescriptor.ts';
import { findNameProperty, isName } from '../../../config/levels/textProperties.ts';
import { getConfigStructureByItemAndCategory } from '../../../config/levels/itemProperties.ts';
import { atOnce, type Sliced } from '../../../common/breathe.ts';
import { memoize, rememberLast } from '../../../common/memoize.ts';
import type { TreeItem } from '../../../model/field.ts';
import type { Model } from '../../../model/model.ts';
import { getProperty, listRows, textOf } from '../../../model/objects.ts';
import { getObjectName, type NameKind } from '../../../modelling/labels/objectName.ts';
import { filterInSlices, type Filter } from '../rows/filterRows.ts';
import { getRowName, getRowType, getRowTypeName, type RowReader } from '../rows/rowTexts.ts';
import { hasText } from './propertyTexts.ts';
import { createSearchExpression, matches, type SearchOptions } from './searchExpression.ts';
import { createRowList, toPiece, type RowList } from '../rows/rowList.ts';
import type { RowTest, TreeRow } from '../rows/treeRow.ts';

type SearchCategory = 'all' | 'dataTypes' | 'properties';

export interface Search extends SearchOptions {
  /** What is searched: the names of all objects and of their keys, the types of fields, or what properties say. */
  readonly category: SearchCategory;
  /** Whether the properties are also those with queries and expressions. While something is replaced, a person says so. */
  readonly hasCode: boolean;
}

export const noSearch: Search = {
  text: '',
  isCaseSensitive: false,
  isCompleteWord: false,
  isRegExp: false,
  position: 'anywhere',
  category: 'all',
  hasCode: true,
};

export interface Findings {
  /** What was found, with the rows that lead to it. */
  readonly rows: RowList;
  readonly exactMatchedItems: readonly TreeRow[];
}

/** Nothing while there is nothing to look for. */
export const searchData = (list: RowList, reader: RowReader, search: Search): Findings | undefined =>
  atOnce(searchInSlices(list, reader, search));

/** The same in slices, between which the window can react. Searched again, the same rows give their matches at once. */
export function* searchInSlices(list: RowList, reader: RowReader, search: Search): Sliced<Findings | undefined> {
  const { text, category, isCaseSensitive, isCompleteWord, isRegExp, position } = search;
  const hasCode = category === 'properties' && search.hasCode;
  if (text.trim() === '') return undefined;

  const { target, displayName, enableAbbreviationMode } = reader;
  const reading = [target, displayName, enableAbbreviationMode];
  const known = getKnown(...reading, text, category, hasCode, isCaseSensitive, isCompleteWord, isRegExp, position);
  const found = yield* filterInSlices(list, { ...createFilter(reader, search), known });

  return { rows: createRowList([toPiece(found.rows)]), exactMatchedItems: found.matches };
}

/** What tells whether a row is looked for. */
export const createFilter = (reader: RowReader, search: Search): Filter => {
  const expression = createSearchExpression(search);
  const isMatchAnywhere: RowTest = (row) => {
    if (!expression || !row.selection) return false;
    return (
      (search.category === 'all' && matches(expression, getRowName(reader, row))) ||
      findMatchedProperties(reader, row, expression, search).length > 0
    );
  };
  // The tree has a short word for each type, the properties pane its name.
  const isOfType = (row: TreeRow): boolean =>
    expression !== undefined &&
    row.selection !== undefined &&
    [getRowType(reader, row), getRowTypeName(reader, row)].some((type) => matches(expression, type));
  // A type may depend on what stands around the field.
  return search.category === 'dataTypes' ? { isMatch: isOfType } : { isMatch: isMatchAnywhere, isMatchAnywhere };
};

/** The findings in each piece, reused as long as the search is the same. */
const getKnown = rememberLast((..._parts: readonly unknown[]): NonNullable<Filter['known']> => new WeakMap());

/** The properties of a row that have what is looked for. Among all objects, these are only names that it doesn't show. */
export const findMatchedProperties = (
  { target, model, displayName }: Pick<RowReader, 'target' | 'model' | 'displayName'>,
  row: Parameters<RowTest>[0],
  expression: RegExp,
  { hasCode, category }: Pick<Search, 'hasCode' | 'category'>,
): readonly PropertyDescriptor[] => {
  const { selection } = row;
  if (!selection) return [];

  const item = getSearchedItem(model, row);
  const request = { target, item, category: selection.category };
  const passes = (text: string): boolean => matches(expression, text);
  if (category === 'properties') {
    const properties = getTextProperties(getConfigStructureByItemAndCategory(request));
    return Object.entries(item).flatMap(([keyword, value]) => {
      const descriptor = properties.get(keyword);
      return descriptor && hasText(descriptor, value, { passes, hasCode }) ? [descriptor] : [];
    });
  }
  // Where things were imported from is no name of theirs.
  const properties = getConfigStructureByItemAndCategory({ ...request, includeSystemTabs: false });
  const lists = getNamedLists(properties).filter((list) => listNames(list, item).some(passes));
  const [shown, other] = [displayName, displayName === 'technical' ? 'business' : 'technical'].map((kind) =>
    getObjectName(item, kind as NameKind),
  );
  const otherName = other && other !== shown && passes(other) ? findOtherName(properties, displayName) : undefined;
  return otherName ? [otherName, ...lists] : lists;
};

/** The model's row has only what the tree shows of the model. */
export const getSearchedItem = (model: Model, { item, selection }: Parameters<RowTest>[0]): TreeItem =>
  selection?.category === 'model' ? (model as TreeItem) : item;

const findOtherName = (properties: readonly PropertyDescriptor[], displayName: NameKind) =>
  properties.find(({ fieldKeyword = '' }) =>
    displayName === 'technical' ? names.has(fieldKeyword) && fieldKeyword !== 'code' : fieldKeyword === 'code',
  );

/** The names of these properties: a row doesn't show their texts. */
export const getMatchNote = (reader: RowReader, row: TreeRow, search: Search): string => {
  const expression = search.category !== 'dataTypes' && getExpression(search);
  const found = expression ? findMatchedProperties(reader, row, expression, search) : [];
  return found.map(({ fieldName }) => fieldName).join(', ');
};

const getExpression = memoize(createSearchExpression);

const getTextProperties = memoize(
  (descriptors: readonly PropertyDescriptor[]): ReadonlyMap<string, PropertyDescriptor> =>
    new Map(
      descriptors.flatMap((descriptor) =>
        descriptor.fieldKeyword && !names.has(descriptor.fieldKeyword)
          ? [[descriptor.fieldKeyword, descriptor] as const]
          : [],
      ),
    ),
);

const names: ReadonlySet<string> = new Set(['name', 'code', 'collectionName', 'modelName', 'displayName']);

/** Lists and blocks whose rows have names: keys, indexes, checks. Databases name them in their errors. */
const getNamedLists = memoize((descriptors: readonly PropertyDescriptor[]) =>
  descriptors.filter(({ structure = [] }) => isName(findNameProperty(structure)?.fieldKeyword)),
);

const listNames = ({ fieldKeyword = '', structure = [] }: PropertyDescriptor, item: object): readonly string[] => {
  const rows = listRows(getProperty(item, fieldKeyword));
  if (rows.length === 0) return [];
  const keyword = findNameProperty(structure)?.fieldKeyword ?? '';
  return rows.flatMap((row) => textOf(row[keyword]) ?? []);
};
