import { memoize } from '../../common/memoize.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { IdPath } from '../../model/ids.ts';
import type { ComparedRow, HeadingKind } from './comparison.ts';

/** The rows directly below one. Where both sides are alike, or only one has the object, they are made when asked for. */
export const getRowsBelow = memoize((row: ComparedRow): readonly ComparedRow[] => {
  const { key, children, movedTo, category, left, right, path, stored } = row;
  if (children) return children;
  if (movedTo !== undefined || category === 'model') return [];

  const contentPath = stored?.contentPath ?? path;
  return listRowsOfContent({ left, right, path: contentPath, key: [key, ...contentPath.slice(path.length)].join('/') });
});

interface Content {
  readonly left: TreeItem | undefined;
  readonly right: TreeItem | undefined;
  readonly path: IdPath;
  /** What the keys of its rows begin with, where that isn't the path. */
  readonly key?: string;
}

/** Of the fields and the internal definitions. */
export const listRowsOfContent = (content: Content & { readonly key: string }): readonly ComparedRow[] => {
  const { left, right, path, key } = content;
  const { definitions } = right ?? left ?? {};
  const id = definitions?.id ?? '';
  const below = { left: left?.definitions, right: right?.definitions, path: [...path, id], key: `${key}/${id}` };

  return [
    ...listRowsOfFields(content),
    ...(definitions?.properties?.length
      ? [createHeading({ heading: 'internalDefinitions', ...below, children: listRowsOfFields(below) })]
      : []),
  ];
};

/** Of two items whose fields are alike, or of one alone. */
export const listRowsOfFields = ({ left, right, path, key = path.join('/') }: Content): readonly ComparedRow[] =>
  (right ?? left)?.properties?.map((field, index) =>
    createRow({
      key: `${key}/${field.id}`,
      path: [...path, field.id],
      category: getFieldCategory(field),
      item: field,
      left: left?.properties?.[index],
      right: right && field,
    }),
  ) ?? [];

/** The rows below one, without the members of a diagram view: those objects have rows of their own elsewhere. */
export const getOwnRows = ({ category, children = [] }: ComparedRow): readonly ComparedRow[] =>
  category === 'diagramView' ? [] : children;

export const getFieldCategory = ({ isPatternField }: Partial<Field>): 'field' | 'patternField' =>
  isPatternField ? 'patternField' : 'field';

export const createRow = ({
  left,
  right,
  ...row
}: Pick<ComparedRow, 'category' | 'path' | 'item'> & Pick<Content, 'left' | 'right' | 'key'>): ComparedRow => ({
  key: row.path.join('/'),
  ...row,
  ...(left && { left }),
  ...(right && { right }),
  types: noMarks,
  properties: noMarks,
  isConflict: false,
  below: noMarks,
});

/** One list for all rows that are alike: there may be hundreds of thousands. */
const noMarks: readonly never[] = [];

export const createHeading = ({
  heading,
  path,
  key = path.join('/'),
  children,
}: {
  readonly heading: HeadingKind;
  readonly path: IdPath;
  readonly key?: string;
  readonly children: readonly ComparedRow[];
}): ComparedRow => ({
  ...createRow({ key, path, category: 'heading', item: { id: path.at(-1) ?? '' }, left: undefined, right: undefined }),
  heading,
  children,
  below: gatherMarks(children),
});

/** What differs in the rows and below them. */
export const gatherMarks = (rows: readonly ComparedRow[]): ComparedRow['below'] => {
  const marks = new Set<ComparedRow['below'][number]>();
  for (const { types, below, isConflict } of rows) {
    for (const mark of types) marks.add(mark);
    for (const mark of below) marks.add(mark);
    if (isConflict) marks.add('conflicted');
  }
  return marks.size > 0 ? [...marks] : noMarks;
};
