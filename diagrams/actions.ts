import type { Id, IdPath } from '../model/ids.ts';
import type { ItemCategory } from '../model/itemKinds.ts';
import type { Point, Rectangle, Side, Size } from '../model/layout.ts';
import type { BoxButton } from './scene/hitTest.ts';
import type { View } from './view.ts';

/** An object on a diagram, as the rest of the window names it. The canvas itself stands for the model. */
export interface DiagramTarget {
  readonly category: Exclude<ItemCategory, 'nestedCollection' | 'definitions' | 'diagramView'>;
  readonly path: IdPath;
}

/** The new shape of a line that a person shaped, or that a moved box pulled along. */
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
  /** Containers that were dragged along with what they hold. */
  readonly containers: readonly PlacedItem[];
  /** The container that the boxes were dropped into; none when they stay where they belong. */
  readonly targetContainerId?: Id;
}

export interface FieldPlace {
  /** The field beside or in which something is dropped, or the entity: there it becomes the first field. */
  readonly targetPath: IdPath;
  readonly position: DropPosition;
}

interface FieldDrop extends FieldPlace {
  /** The dragged field. When it is one of several selected ones, the receiver moves all of them. */
  readonly path: IdPath;
  readonly isCopy: boolean;
}

export type DropPosition = 'top' | 'bottom' | 'inside';

export interface NewConnection {
  readonly fromPath: IdPath;
  readonly toPath: IdPath;
  /** Where in the entity the missing field has to go, when the drop was between its fields. */
  readonly insertIndex?: number;
  /** Ctrl was held, for which people choose a direction of its own. */
  readonly isAlternative: boolean;
}

export interface Selecting {
  /** Selects the target together with what is selected already. */
  readonly isAdditive: boolean;
  /** From the last selected row up to the target, among these. */
  readonly rows?: readonly DiagramTarget[];
}

/** What a person does on a diagram. Nothing else leaves it, and nothing is sent while a gesture goes on. */
export interface DiagramActions {
  readonly onSelect: (target: DiagramTarget, how: Selecting) => void;
  /** Boxes selected together by a frame drawn around them. */
  readonly onSelectBoxes: (ids: readonly Id[]) => void;
  readonly onOpen: (target: DiagramTarget) => void;
  /**
   * The place is in the window, the point on the canvas: there goes what the menu adds. Whether the target is selected
   * first is up to whoever shows the menu.
   */
  readonly onContextMenu: (target: DiagramTarget, place: Point, point: Point) => void;
  readonly onMoveBoxes: (move: BoxMove) => void;
  readonly onResizeBox: (change: Rectangle & { readonly id: Id }) => void;
  /** Sizes in which boxes show all of their content, for those that asked to be fitted. */
  readonly onFitBoxes: (sizes: readonly (Size & { readonly id: Id })[]) => void;
  readonly onReshapeLine: (shape: LineShape) => void;
  readonly onConnect: (connection: NewConnection) => void;
  /** What the two ends of a relationship become that is being drawn: "Primary key", "Foreign key". */
  readonly nameEnds: (isAlternative: boolean) => readonly [from: string, to: string];
  /** Whether a field, and what is selected with it, may stand there. */
  readonly canDropField: (drop: Omit<FieldDrop, 'isCopy'>) => boolean;
  readonly onDropField: (drop: FieldDrop) => void;
  readonly onToggleRow: (key: string, isExpanded: boolean) => void;
  /** Where the name of the target is one of a list. */
  readonly getNameChoices?: (target: DiagramTarget) => readonly string[] | undefined;
  readonly onRename: (target: DiagramTarget, name: string) => void;
  readonly onPressButton: (button: BoxButton, target: DiagramTarget, place: Point) => void;
  /** An entity is damaged: its box shows less than it should. Told once. */
  readonly onFailure: (title: string, error: unknown) => void;
  /** The view has come to rest. */
  readonly onView: (view: View) => void;
  /**
   * Something from another pane is over the diagram, or was let go there. Answers what it would become, a field or a
   * box, and nothing when it may not be dropped.
   */
  readonly onDragFromOutside: (event: OutsideDrag) => 'field' | 'box' | undefined;
}

export interface OutsideDrag {
  readonly kind: 'over' | 'drop';
  /** In canvas units. */
  readonly point: Point;
  /** Where a field would go, when the pointer is on a box. */
  readonly fieldPlace?: FieldPlace;
  /** The container that the pointer is on. */
  readonly containerId?: Id | undefined;
  readonly isCopy: boolean;
}
