import type { EntityIcon } from '../../config/target.ts';
import type { Container } from '../../model/container.ts';
import type { DecorativeSymbolRecord } from '../../model/decorativeSymbol.ts';
import type { Id } from '../../model/ids.ts';
import type { ItemCategory } from '../../model/itemKinds.ts';
import type { RelationshipRecord, RelationshipStyles } from '../../model/relationship.ts';
import type { UIRelationship } from '../geometry/line.ts';
import type { AnnotationBox, DiagramViewRelationshipStyle, Rectangle } from '../../model/layout.ts';
import type { LineRole } from './drawnRelationships.ts';
import type { FieldRows, Holder } from './fieldRows.ts';

/** What stands on a diagram, as plain data. The painter, the hit test and the list of names read nothing else. */
export type SceneItem = SceneContainer | SceneLine | SceneBox | SceneAnnotation;

export interface SceneBox extends Rectangle {
  readonly kind: 'box';
  readonly id: Id;
  readonly category: Extract<ItemCategory, 'collection' | 'view' | 'graphConnection'>;
  readonly item: Holder;
  readonly title: string;
  /** In place of the usual one, where the target has its own. */
  readonly icon?: EntityIcon;
  /** As the person chose it, or as is usual for its kind and its container. */
  readonly color: string;
  readonly list: FieldRows;
  /** How the name is written: bold, italic, underline. */
  readonly fontStyle?: readonly string[];
  /** How far the rows are scrolled, when the box is too low for all of them. */
  readonly scroll: number;
  /** Stands in place of the rows of an entity that has none. */
  readonly description?: string;
}

export interface SceneContainer extends Rectangle {
  readonly kind: 'container';
  readonly id: Id;
  readonly container: Container;
  readonly title: string;
  readonly color: string;
  readonly fontStyle?: readonly string[];
}

export type LineStyle = RelationshipStyles | DiagramViewRelationshipStyle;

export interface SceneLine extends UIRelationship {
  readonly kind: 'line';
  readonly role: LineRole;
  readonly relationship: RelationshipRecord;
  /** What its look was taken from. */
  readonly style: LineStyle;
  readonly name: string;
  readonly color?: string;
  readonly thickness: number;
  /** The points were set by a person: the line is never routed anew. */
  readonly isHandShaped: boolean;
}

export interface SceneAnnotation extends Rectangle {
  readonly kind: 'annotation';
  readonly id: Id;
  readonly symbol: DecorativeSymbolRecord;
  readonly look: AnnotationBox;
  /** What a note says, below its name. */
  readonly text: string;
}
