/*
 * Gives the texts that a row of the comparison shows in one side's column, by dressing it up as a
 * row of the model browser and letting getRowTexts read it. createReaders makes a reader per
 * column, and getRowLabel needs the reader and the item of the same column, since the texts are
 * read from that reader's model. Headings go another way: their text depends only on the headings
 * table and the reader's target.
 */
import { rememberLast } from '../../common/memoize.ts';
import { getTargetText, type TextKey } from '../../config/texts/getText.ts';
import type { ComparedRow, Comparison, HeadingKind } from '../../compare/visual/comparison.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { getProperty, textOrEmpty } from '../../model/objects.ts';
import type { NameKind } from '../../modelling/labels/objectName.ts';
import { getRowTexts, type RowReader, type RowTexts } from '../browser/rows/rowTexts.ts';
import type { TreeRow } from '../browser/rows/treeRow.ts';
import type { ShownRow } from './shownRows.ts';
import { shownFieldCategories } from '../../model/itemKinds.ts';

const headings: Readonly<Record<HeadingKind, TextKey>> = {
  diagramViews: 'OBJECT___BROWSER_DIAGRAM_VIEWS',
  noContainer: 'OBJECT___BROWSER_NOT_IN_BUCKET',
  collections: 'OBJECT___BROWSER_COLLECTION',
  views: 'OBJECT___BROWSER_VIEWS',
  entityRelationships: 'OBJECT___BROWSER_BUCKET_RELATIONSHIPS',
  relationships: 'OBJECT___BROWSER_RELATIONSHIPS',
  definitions: 'OBJECT___BROWSER_DEFINITIONS',
  externalDefinitions: 'OBJECT___BROWSER_EXTERNAL_DEFINITIONS',
  internalDefinitions: 'OBJECT___BROWSER_INTERNAL_DEFINITIONS',
  decorativeSymbols: 'OBJECT___BROWSER_DECORATIVE_SYMBOLS',
};

const noTexts: RowTexts = { name: '', keys: '', type: '', hasError: false };

/** What a row says in the column of one side. Read when it comes into sight. */
export const getRowLabel = (reader: RowReader, { row, parent }: ShownRow, item: TreeItem): RowTexts => {
  const { category, heading, key, path } = row;
  if (category === 'heading') {
    return { ...noTexts, name: heading ? getTargetText(reader.target, headings[heading]) : '' };
  }
  // A field is sought by its id among the properties of its parent, once on each side. A parent
  // that is missing on a side, or that lacks the field, counts as -1.
  const siblings = isField(row)
    ? [parent?.row.left, parent?.row.right].map(
        (holder) => holder?.properties?.findIndex(({ id }) => id === item.id) ?? -1,
      )
    : [];
  // Both columns get the same place, the larger of the two found: 2 on the left and -1 on the
  // right gives 2. The 0 in Math.max covers a field found on neither side. A model's name is taken
  // from its modelName property, on a copy, so the compared item stays unchanged.
  const treeRow: TreeRow = {
    key,
    category,
    item: category === 'model' ? { ...item, name: textOrEmpty(getProperty(item, 'modelName')) } : item,
    path,
    selection: { category, path },
    lines: '',
    size: 0,
    ...(isField(row) && { holderId: path[0], place: Math.max(0, ...siblings) }),
  };
  return getRowTexts(reader, treeRow);
};

export const isField = ({ category }: ComparedRow): boolean => shownFieldCategories.has(category);

/** How the rows of each column read. The merged model may not be there yet. */
export const createReaders = rememberLast(
  (
    { target, left, right }: Comparison,
    displayName: NameKind,
    merged: Model | undefined,
  ): Readonly<Record<'left' | 'right', RowReader> & Partial<Record<'merged', RowReader>>> => {
    const reader = { target, displayName, enableAbbreviationMode: true };
    // Without a merged model the key is left out altogether, so whoever reads merged has to expect
    // undefined.
    return {
      left: { ...reader, model: left.model },
      right: { ...reader, model: right.model },
      ...(merged && { merged: { ...reader, model: merged } }),
    };
  },
);
