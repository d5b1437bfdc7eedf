import type { Id, IdPath } from '../model/ids.ts';
import type { ItemCategory } from '../model/itemKinds.ts';
import type { Point, Rectangle, Side, Size } from '../model/layout.ts';
import type { BoxButton } from './scene/hitTest.ts';
import type { View } from './view.ts';

/** An object on a diagram, with the ids that the rest of the window uses. The canvas itself represents the model. */
export interface DiagramTarget {
  readonly category: Exclude<ItemCategory, 'nestedCollection' | 'definitions' | 'diagramView'>;
  readonly path: IdPath;
}

/** The new shape of a line that a person has changed, directly or by moving a box. */
export interface LineShape {
  readonly relationshipId: Id;
  readonly shape: readonly Point[];
  readonly sides: readonly [Side, Side];
  readonly autoPositioning: false;
}

export type PlacedItem = Point & { readonly id: Id };

export interface BoxMove {
  /** Entities, views, graph connections and annotations. */
  readonly boxes: readonly PlacedItem[];
  /** Containers that were dragged with their members. */
  readonly containers: readonly PlacedItem[];
  /** The container into which the boxes were dropped. Undefined if they stay in their containers. */
  readonly targetContainerId?: Id;
}

export interface FieldPlace {
  /** The field beside or into which fields are dropped. For an entity, they become its first fields. */
  readonly targetPath: IdPath;
  readonly position: DropPosition;
}

interface FieldDrop extends FieldPlace {
  /** The dragged field. If several fields are selected, the receiver moves all of them. */
  readonly path: IdPath;
  readonly isCopy: boolean;
}

export type DropPosition = 'top' | 'bottom' | 'inside';

export interface NewConnection {
  readonly fromPath: IdPath;
  readonly toPath: IdPath;
  /** The position in the entity for a new field, if a field was dropped between others. */
  readonly insertIndex?: number;
  /** Whether Ctrl was held. People can choose another direction of the relationship for that. */
  readonly isAlternative: boolean;
}

export interface Selecting {
  /** Whether the target is added to the selection. */
  readonly isAdditive: boolean;
  /** The rows from the last selected one to the target, if a range is selected. */
  readonly rows?: readonly DiagramTarget[];
}

/**
 * The events of a diagram. They are the only way in which it changes anything outside of itself, and none is sent
 * during a gesture.
 */
export interface DiagramActions {
  readonly onSelect: (target: DiagramTarget, how: Selecting) => void;
  /** Selects the boxes inside of a frame that a person has drawn. */
  readonly onSelectBoxes: (ids: readonly Id[]) => void;
  readonly onOpen: (target: DiagramTarget) => void;
  /**
   * Opens the context menu. The place is in the window, while the point on the canvas is where the menu adds new items.
   * The receiver decides whether the target is selected first.
   */
  readonly onContextMenu: (target: DiagramTarget, place: Point, point: Point) => void;
  /** Answers how far the boxes had to move on from there, with the frames around them. */
  readonly onMoveBoxes: (move: BoxMove) => Point | void;
  readonly onResizeBoxes: (changes: readonly (Rectangle & { readonly id: Id })[]) => void;
  /** Stores the sizes of boxes that must fit their content. */
  readonly onFitBoxes: (sizes: readonly (Size & { readonly id: Id })[]) => void;
  readonly onReshapeLine: (shape: LineShape) => void;
  readonly onConnect: (connection: NewConnection) => void;
  /** Returns the new names of the ends while a relationship is being drawn: "Primary key", "Foreign key". */
  readonly nameEnds: (isAlternative: boolean) => readonly [from: string, to: string];
  /** Whether a line from this field to its own table joins two rows of that. */
  readonly canReferToOwnTable: (path: IdPath, isAlternative: boolean) => boolean;
  /** Whether a field, and others that are selected with it, can be moved to this place. */
  readonly canDropField: (drop: Omit<FieldDrop, 'isCopy'>) => boolean;
  readonly onDropField: (drop: FieldDrop) => void;
  readonly onToggleRow: (key: string, isExpanded: boolean) => void;
  /** Returns the allowed names, if the target's name must be one of a list. */
  readonly getNameChoices?: (target: DiagramTarget) => readonly string[] | undefined;
  readonly onRename: (target: DiagramTarget, name: string) => void;
  readonly onPressButton: (button: BoxButton, target: DiagramTarget, place: Point) => void;
  /** Reports an entity with damaged content, whose box is incomplete. Called once for each. */
  readonly onFailure: (title: string, error: unknown) => void;
  /** Called when scrolling or zooming has ended. */
  readonly onView: (view: View) => void;
  /**
   * Called while something from another pane is dragged over the diagram or dropped there. Returns what it becomes, a
   * field or a box, or undefined if it can't be dropped.
   */
  readonly onDragFromOutside: (event: OutsideDrag) => 'field' | 'box' | undefined;
}

export interface OutsideDrag {
  readonly kind: 'over' | 'drop';
  /** In canvas units. */
  readonly point: Point;
  /** The place for a field, if the pointer is on a box. */
  readonly fieldPlace?: FieldPlace;
  /** The container below the pointer. */
  readonly containerId?: Id | undefined;
  readonly isCopy: boolean;
}
