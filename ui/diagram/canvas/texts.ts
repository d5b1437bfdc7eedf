import type { BoxButton } from '../../../diagrams/scene/hitTest.ts';
import type { FieldRow } from '../../../diagrams/scene/fieldRows.ts';
import type { SceneAnnotation, SceneBox, SceneContainer } from '../../../diagrams/scene/sceneItems.ts';

/** What a diagram says in words: in tooltips, and to assistive tools. */
export interface DiagramTexts {
  /** The diagram itself. */
  readonly diagram: string;
  /** The input in which a name is typed. */
  readonly name: string;
  /** What a box holds: "14 fields, 36 relationships". */
  readonly describeBox: (counts: { readonly fields: number; readonly relationships: number }) => string;
  /** What the header of a box says that is too low for its rows: "14 hidden". */
  readonly describeHiddenRows: (count: number) => string;
  /** Names the kind of an item: "Schema". */
  readonly describeKind: (item: SceneContainer | SceneAnnotation) => string;
  /** Why its name is red. Empty for most boxes. */
  readonly describeBoxState: (box: SceneBox) => string;
  /** Why its text is grey or red. Empty for most rows. */
  readonly describeRowState: (row: FieldRow) => string;
  /** Said when a relationship begins by keyboard, of which nothing else tells people who don't see it. */
  readonly describeConnection: (name: string) => string;
  readonly describeButton: (button: BoxButton, box: SceneBox) => string;
}
