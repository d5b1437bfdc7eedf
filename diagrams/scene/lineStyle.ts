import { indexById } from '../../model/indexById.ts';
import type { DiagramViewRelationshipStyle } from '../../model/layout.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import { getLineRole } from './drawnRelationships.ts';
import type { LineStyle } from './sceneItems.ts';

const noStyle: LineStyle = {};

/**
 * Returns the style of a line. A diagram view doesn't use the styles of the model's diagram, since its boxes have other
 * places.
 * @param ofView undefined on the model's diagram
 */
export const getLineStyle = (
  relationship: RelationshipRecord,
  ofView: readonly DiagramViewRelationshipStyle[] | undefined,
): LineStyle => {
  // Lines between classes are created for a single diagram, and already have its style.
  const role = getLineRole(relationship);
  const isOwn = !ofView || role === 'subclass' || role === 'superclass';
  return (isOwn ? relationship.quorvelanStyles : indexById(ofView).get(relationship.id)) ?? noStyle;
};
