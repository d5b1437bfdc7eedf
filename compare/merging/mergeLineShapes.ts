/*
 * Gives the lines of a merged model their shapes. What base, second and first hold is fitted to
 * the merged layout before it goes into one map, where a later entry replaces an earlier one. Only
 * a line whose automatic positioning is switched off has a shape here, in the versions as in the
 * merged model.
 */
import { isEqual } from '../../common/records.ts';
import { getMovedLineShapes } from '../../diagrams/scene/shapedLines.ts';
import type { Document } from '../../model/document.ts';
import type { Id } from '../../model/ids.ts';
import type { ErdLayout } from '../../model/layout.ts';
import { mapList } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { pick, withChanges } from '../../model/objects.ts';
import type { RelationshipRecord } from '../../model/relationship.ts';
import type { Versions } from './joinDiagrams.ts';

/** Takes the shape of each line from the side that has changed it, and fits it to where the boxes stand now. */
export const mergeLineShapes = ({ model, layout }: Document, { base, first, second }: Versions): Model => {
  if (!model.relationships) return model;

  const reshaped = [second, first].flatMap((version) => {
    const former = listShapes(base, version.layout);
    // The base shape is fitted to the boxes of this version before the two are compared, so a line
    // that was merely pulled along by a moved box doesn't count as reshaped.
    const relationships = version.model.relationships?.filter(
      (relationship) => !isEqual(getShape(relationship), former.get(relationship.id)),
    );
    return [...listShapes({ model: { relationships }, layout: version.layout }, layout)];
  });
  // The last entry for an id wins, so first goes over second, and second over base.
  const shapes = new Map([...listShapes(base, layout), ...reshaped]);
  const relationships = mapList(model.relationships, (relationship) => {
    // A line that is placed automatically after the merge gets no shape, even where a version has
    // one.
    const shape = getShape(relationship) && shapes.get(relationship.id);
    return shape ? { ...relationship, quorvelanStyles: { ...relationship.quorvelanStyles, ...shape } } : relationship;
  });
  return withChanges(model, { relationships });
};

interface Drawn {
  readonly model: Pick<Model, 'relationships'>;
  readonly layout: ErdLayout;
}

/** The shapes that lines of one version have with the boxes where another one has them. */
const listShapes = ({ model, layout: before }: Drawn, layout: ErdLayout): ReadonlyMap<Id, object> => {
  const own = (model.relationships ?? []).flatMap((relationship) => {
    const shape = getShape(relationship);
    return shape ? [[relationship.id, shape] as const] : [];
  });
  // These entries come last in the map, so a pulled line replaces its own former shape.
  const pulled = getMovedLineShapes({ model, layout, before });
  return new Map([
    ...own,
    ...pulled.map(({ relationshipId, shape, sides }) => [relationshipId, { shape, sides }] as const),
  ]);
};

const getShape = ({ quorvelanStyles: style }: RelationshipRecord): object | undefined =>
  style?.autoPositioning === false ? pick(style, ['shape', 'sides']) : undefined;
