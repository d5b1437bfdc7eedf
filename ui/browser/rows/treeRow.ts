import type { TreeItem } from '../../../model/field.ts';
import type { Id, IdPath } from '../../../model/ids.ts';
import type { ItemCategory } from '../../../model/itemKinds.ts';
import type { SelectedItem } from '../../../model/selectedItem.ts';

export type RowCategory =
  | ItemCategory
  /** Gathers what lies in no container. */
  | 'undefined-bucket'
  /** Gathers objects of one kind. */
  | 'root'
  | 'root-nested-collections'
  | 'modelDefinition';

/** A row of the object browser: an object of the model, or a heading that gathers some. */
export interface TreeRow {
  /** The path in one word. No two rows of a tree have the same. */
  readonly key: string;
  readonly category: RowCategory;
  readonly item: TreeItem;
  /** Ids and fixed names on the way to the row. */
  readonly path: IdPath;
  /** What is selected when the row is. Headings have nothing to select. */
  readonly selection?: SelectedItem | undefined;
  /**
   * The lines that lead to the row, a sign for each level below the model: "1" where more siblings follow, "0" after
   * the last one. So a row also knows its depth.
   */
  readonly lines: string;
  /** How many rows lie below it. They follow it directly. */
  readonly size: number;
  /** How many objects a heading gathers. */
  readonly count?: number | undefined;
  /** The item that a field belongs to, and the field's place among its siblings. */
  readonly holderId?: Id | undefined;
  readonly place?: number | undefined;
}

/** What tells whether a row is looked for, wherever it stands. */
export type RowTest = (row: Pick<TreeRow, 'category' | 'item' | 'selection' | 'holderId' | 'place'>) => boolean;

/** The ids under which objects are kept together that lie in no container. */
export const noContainerId = 'not-in-bucket';

export const getRowKey = (path: IdPath): string => path.join('');

export const getDepth = ({ lines }: Pick<TreeRow, 'lines'>): number => lines.length;
