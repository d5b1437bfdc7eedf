import type { Id } from './ids.ts';

/**
 * Where and how the objects of one model are drawn: a box for each object of each diagram, the diagrams' display
 * switches and what is selected on the canvas. The store holds it, and the model's file. All lengths are canvas units,
 * which are pixels at a zoom of 100 %.
 */
export interface ErdLayout {
  /** The model's diagram: entities, views, graph connections (under the relationship's id), copies of graph nodes. */
  readonly erd: readonly ErdBox[];
  readonly buckets: readonly ContainerBox[];
  /** Also the order in which annotations are painted, on the model's diagram and on its graph. */
  readonly decorativeSymbols: readonly AnnotationBox[];
  readonly erdDefinitions?: ErdDefinitionsLayout;
  readonly graphView?: GraphViewLayout;
  readonly diagramViews?: readonly DiagramViewLayout[];
  readonly displayOptions?: DisplayOptions;
  readonly options?: readonly BoxOptionEntry[];

  /** The relationship selected on the diagram; empty when there is none. */
  readonly activeRelationship?: Id;
  readonly selectedRelationshipIds?: readonly Id[];
  /** The boxes selected together: what aligning, distributing and fitting work on. */
  readonly selectedCollections?: readonly Id[];
  /** Field rows that are folded, each by the ids on its way down joined by a point. */
  readonly collapsedNodes?: readonly string[];
  /** The paths of what is collapsed in tree diagrams. A file keeps it beside the layout. */
  readonly dtDiagram?: { readonly collapsedNodes: readonly (readonly Id[])[] };
  /** Boxes to be fitted to their content when they are next drawn, and in which directions. */
  readonly expandCollections?: readonly Id[];
  readonly expandWidth?: boolean;
  readonly expandHeight?: boolean;

  /** The boxes were measured with technical names in them, not with business names. */
  readonly fitsTechnicalNames?: true;
  readonly erdBackgroundColor?: ColorValue;
  readonly renderAllErdEntites?: boolean;
  readonly relationshipUpdateDisabled?: boolean;
  readonly nestedCollectionsLayout?: 'horizontal' | 'vertical' | 'stacked' | 'stackedEmpty';
  readonly [property: string]: unknown;
}

/** An empty record stands for the default colour of the object's kind. `rgba` wins over `hex`. */
export interface ColorValue {
  readonly hex?: string;
  readonly rgba?: { readonly r: number; readonly g: number; readonly b: number; readonly a: number };
}

export interface Point {
  readonly x: number;
  readonly y: number;
}

export interface Size {
  readonly width: number;
  readonly height: number;
}

export interface Rectangle extends Point, Size {}

export interface ErdBox extends Rectangle {
  readonly id: Id;
  readonly color?: ColorValue;
  /** Of graph nodes whose settings were merged in. */
  readonly originId?: Id;
}

/** Encloses the boxes of the container's members; it follows them. A view may hold one that has no size yet. */
export interface ContainerBox extends Point, Partial<Size> {
  readonly id: Id;
}

/** Where a rectangle is painted: below the containers, or above them. */
type RectangleLayer = 'behind' | 'front';

export interface AnnotationBox extends ErdBox {
  readonly border?: boolean;
  readonly borderColor?: ColorValue;
  readonly layer?: RectangleLayer;
  readonly fontSize?: number;
  readonly fontColor?: ColorValue;
}

export interface GraphNode extends Point {
  readonly id: Id;
  readonly size?: number;
  /** A copy that carries a relationship of an entity to itself names both. */
  readonly originId?: Id;
  readonly relationshipId?: Id;
  readonly isPined?: boolean;
}

export interface GraphViewLayout {
  readonly erd: readonly GraphNode[];
  readonly buckets: readonly ContainerBox[];
  readonly decorativeSymbols: readonly AnnotationBox[];
  readonly forceLayout?: boolean;
  readonly defaultLinkLength?: number;
  readonly options?: readonly BoxOptionEntry[];
}

export interface DiagramViewLayout {
  readonly id: Id;
  /** Boxes of entities, views, graph connections and annotations, in the order in which annotations are painted. */
  readonly entities: readonly (ErdBox | AnnotationBox)[];
  readonly buckets?: readonly ContainerBox[];
  readonly decorativeSymbols?: readonly AnnotationBox[];
  readonly relationships?: readonly DiagramViewRelationshipStyle[];
  readonly graphView?: GraphViewLayout;
  readonly displayOptions?: DisplayOptions;
  readonly hiddenBuckets?: readonly Id[];
}

/** How a relationship's line looks inside one diagram view, in place of its own style. */
export interface DiagramViewRelationshipStyle {
  readonly id: Id;
  readonly autoPositioning?: boolean;
  readonly sides?: readonly Side[];
  readonly shape?: readonly Point[];
  readonly thickness?: number;
  readonly type?: 'Orthogonal' | 'Oblique';
  readonly color?: string;
}

export interface ErdDefinitionsLayout {
  readonly entities: readonly Id[];
  readonly erd: readonly ErdBox[];
  readonly decorativeSymbols: readonly AnnotationBox[];
  readonly displayOptions?: DisplayOptions;
  /** The way to the definitions' root, put before the paths of what is selected on this diagram. */
  readonly rootPath?: readonly Id[];
}

/** Settings of one box or relationship, which the properties pane writes. */
export interface BoxOptionEntry {
  readonly id: Id;
  readonly autoWidth?: boolean;
  readonly autoHeight?: boolean;
  readonly [option: string]: unknown;
}

export type DisplayOptions = Readonly<Record<string, unknown>>;

export type DiagramType = 'erd' | 'graph' | 'diagramView' | 'graphDiagramView' | 'erdDefinitions' | 'dtd';

export type Side = 'top' | 'right' | 'bottom' | 'left';

/** What the rules for boxes need to know of the target's diagram constants (`erdConfig`). */
export interface ErdMeasures {
  readonly width: number;
  readonly height: number;
  readonly padding: number;
  readonly defaultCollectionWidth: number;
  readonly defaultCollectionHeight: number;
}

export const emptyLayout: ErdLayout = { erd: [], buckets: [], decorativeSymbols: [] };
