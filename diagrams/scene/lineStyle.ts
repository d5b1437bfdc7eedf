import { indexById } from '../../model/indexById.ts';
import type { DiagramViewRelationshipStyle } from '../../model/layout.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import { getLineRole } from './drawnRelationships.ts';
import type { LineStyle } from './sceneItems.ts';

const noStyle: LineStyle = {};

/**
 * A diagram view takes nothing over from the model's diagram, where the boxes stand elsewhere.
 * @param ofView none on the model's diagram
 */
export const getLineStyle = (
  relationship: RelationshipRecord,
  ofView: readonly DiagramViewRelationshipStyle[] | undefined,
): LineStyle => {
  // Lines of classes are made for one diagram, and bring its style.
  const role = getLineRole(relationship);
  const isOwn = !ofView || role === 'subclass' || role === 'superclass';
  return (isOwn ? relationship.quorvelanStyles : indexById(ofView).get(relationship.id)) ?? noStyle;
};
