import { themes } from '../../diagrams/paint/theme.ts';
import { getNestingStyle } from '../../diagrams/scene/drawnRelationships.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { RelationshipRecord, RelationshipStyles } from '../../model/relationship.ts';

/** Where the diagram in front keeps the styles of its lines. */
export interface LineStyles {
  /** The styles of a diagram view; or else the options of the layout, which have those of lines of classes. */
  readonly entries: readonly { readonly id: Id }[] | undefined;
  readonly isOfView: boolean;
}

/** The style of a line that has none of its own. */
const usualStyle: RelationshipStyles = { type: 'Orthogonal', thickness: 2, color: themes.light.relationship };

/** A relationship with the style that its line has on the diagram in front. */
export const withShownStyle = (
  relationship: RelationshipRecord,
  { entries, isOfView }: LineStyles,
): RelationshipRecord => {
  const { id, quorvelanStyles } = relationship;
  const style = isOfView ? (indexById(entries).get(id) ?? { id }) : quorvelanStyles;
  return style ? { ...relationship, quorvelanStyles: { ...usualStyle, ...style } } : relationship;
};

export const getSubclassStyle = (
  line: { readonly id: Id; readonly parentCollection: Id },
  { entries, isOfView }: LineStyles,
): RelationshipStyles => {
  const options = isOfView ? entries?.map((style) => ({ id: style.id, quorvelanStyles: style })) : entries;
  return { ...usualStyle, ...getNestingStyle(options, line) };
};
