import type { Sliced } from '../../../common/breathe.ts';
import { hasGraphDiagram } from '../../../config/features/features.ts';
import type { TargetConfigs } from '../../../config/target.ts';
import { completeGraphs } from '../../../diagrams/graph/graphLayout.ts';
import { checkNamesInSlices } from '../../../modelling/checks/checkAllNames.ts';
import type { Document } from '../../../model/document.ts';
import { getAssociatedId } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Model } from '../../../model/model.ts';
import type { RelationshipRecord } from '../../../model/relationship.ts';
import { getEmptyDefinitions } from '../../../modelling/items/newEntities.ts';
import { indexFields } from '../../../modelling/fieldIndex.ts';
import { updateAllDefinitionRefs } from '../../../modelling/references/updateAllDefinitionRefs.ts';
import { joinNodes, withMissingEdges } from '../../../modelling/relationships/edges.ts';
import { removeLostEntities } from './removeLostEntities.ts';
import { repairContainers } from './repairContainers.ts';
import { repairDiagramViews } from './repairDiagramViews.ts';
import { repairFieldLinks } from './repairFieldLinks.ts';
import { repairItems } from './repairItems.ts';
import { repairLayout } from './repairLayout.ts';
import { repairNesting } from '../../../modelling/entities/repairNesting.ts';

/** A relationship, or a field of a view that shows one of the entity. */
export type LostItem = Pick<RelationshipRecord, 'name' | 'description' | 'comments'>;

/**
 * Repairs a document that was written by hand, by another program or by an older version, so that the window can rely
 * on it: every item has an id, and all links have a target. In a correct document, each item is only looked at once.
 * Each step relies on those before it.
 * @param lost collects objects that are removed because their entity is missing
 */
export function* repairInSlices(
  { model, layout }: Document,
  target: TargetConfigs,
  lost: LostItem[] = [],
): Sliced<Document> {
  const named = withDefinitions(repairItems(model, target));
  yield;
  const whole = removeLostEntities(named, target);
  if (whole !== named) lost.push(...findLostItems(named, whole));
  yield;
  const contained = repairContainers(repairNesting(whole));
  const placed = withMissingEdges({ target, model: joinNodes({ target, model: contained }) });
  yield;
  const linked = repairFieldLinks(placed);
  yield;
  const noted = updateAllDefinitionRefs(linked, ['definitions', 'externalDefinitions']);
  yield;
  const repaired = yield* checkNamesInSlices(target, noted);
  yield;
  const document = repairDiagramViews({ model: repaired, layout: repairLayout(layout, repaired) });
  return hasGraphDiagram(target) ? { ...document, layout: completeGraphs(document) } : document;
}

const findLostItems = (before: Model, after: Model): readonly LostItem[] => {
  const keptRelationships = indexById(after.relationships);
  const relationships = (before.relationships ?? []).filter(({ id }) => !keptRelationships.has(id));
  const keptViews = indexById(after.views);
  const fields = (before.views ?? []).flatMap((view) => {
    const kept = keptViews.get(view.id);
    if (!kept || kept === view) return [];
    const lost = [...indexFields(view).values()].filter(({ field }) => !indexFields(kept).has(field.id));
    return lost.map(({ field }) => ({ ...field, name: `${view.name}.${field.name ?? ''}` }));
  });
  return [...relationships, ...fields];
};

/** Without the block, a new definition would have no place. */
const withDefinitions = (model: Model): Model =>
  model.definitions ? model : { ...model, definitions: getEmptyDefinitions(getAssociatedId('definitions', model.id)) };
