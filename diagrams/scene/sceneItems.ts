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

/** The items of a diagram as plain data. Painting, searching by position and the list of names only use these. */
export type SceneItem = SceneContainer | SceneLine | SceneBox | SceneAnnotation;

export interface SceneBox extends Rectangle {
  readonly kind: 'box';
  readonly id: Id;
  readonly category: Extract<ItemCategory, 'collection' | 'view' | 'graphConnection'>;
  readonly item: Holder;
  readonly title: string;
  /** The target's own icon, which replaces the usual one. */
  readonly icon?: EntityIcon;
  /** The chosen colour, or the default for its kind and its container. */
  readonly color: string;
  /** Whether its object is switched off, and so missing in scripts. */
  readonly isDimmed?: true;
  readonly list: FieldRows;
  /** The style of the name: bold, italic, underline. */
  readonly fontStyle?: readonly string[];
  /** The scroll position, if the box is too low for all rows. */
  readonly scroll: number;
  /** The description of an entity without fields, which is shown instead of rows. */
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
  /** The settings that determine its look. */
  readonly style: LineStyle;
  readonly name: string;
  readonly color?: string;
  readonly thickness: number;
  /** Whether the points were set by a person, so that the line isn't routed automatically. */
  readonly isHandShaped: boolean;
  /** Why the database takes no key for the relationship. */
  readonly fault?: string;
}

export interface SceneAnnotation extends Rectangle {
  readonly kind: 'annotation';
  readonly id: Id;
  readonly symbol: DecorativeSymbolRecord;
  readonly look: AnnotationBox;
  /** The text of a note, below its name. */
  readonly text: string;
  /** The style of a note: bold, italic, underline. */
  readonly fontStyle?: readonly string[];
  /** The scroll position of a note that is too low for its text. */
  readonly scroll: number;
}
