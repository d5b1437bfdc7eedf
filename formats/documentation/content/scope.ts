import type { TargetConfigs } from '../../../config/target.ts';
import { findText, type TextKey } from '../../../config/texts/getText.ts';
import type { DrawingRequest } from '../../../diagrams/drawing.ts';
import { findRootBranch, type Branch } from '../../../diagrams/tree/branches.ts';
import type { Entity } from '../../../model/entity.ts';
import type { TreeItem } from '../../../model/field.ts';
import type { IdPath } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import type { Model } from '../../../model/model.ts';
import type { RelationshipRecord } from '../../../model/relationship.ts';
import type { View } from '../../../model/view.ts';
import { getObjectName } from '../../../modelling/labels/objectName.ts';
import { checkHasTwoTypesOfRelationships } from '../../../modelling/relationships/rules.ts';
import type { DocumentationRequest } from '../request.ts';

/** The objects of a model that are documented. */
export interface Chosen {
  readonly entities: readonly Entity[];
  readonly views: readonly View[];
  readonly relationships: readonly RelationshipRecord[];
  /** Only if the target has both kinds. If all of them join entities, they are its relationships. */
  readonly edges: readonly RelationshipRecord[];
}

/** Everything that the sections of a document need, prepared before the first one is created. */
export interface Scope extends DocumentationRequest, Chosen {
  readonly target: TargetConfigs;
  readonly model: Model;
  /** For diagrams, which show nothing that was left out. */
  readonly drawing: DrawingRequest;
  readonly say: (key: TextKey) => string;
  readonly nameOf: (item: TreeItem) => string;
  readonly hasOwnTree: (branch: Branch) => boolean;
  /** To be awaited before each object, and with a share of 0 before other long tasks. */
  readonly step: (name: string, share?: 0 | 1) => Promise<void>;
}

export const createScope = (request: DocumentationRequest): Scope => {
  const { target, model, options } = request.source;
  const chosen = getChosen(request);
  const total = Object.values(chosen).flat().length + (model.definitions?.properties?.length ?? 0);
  let done = 0;

  return {
    ...request,
    ...chosen,
    target,
    model,
    drawing: getDrawing(request, chosen),
    say: (key) => findText(target, key) ?? '',
    nameOf: (item) => getObjectName(item, options.namingConvention.displayName),
    hasOwnTree: decideOnFieldTrees(request, chosen),
    step: async (name, share = 1) => request.progress?.(name, (done += share) / (total + 1)),
  };
};

export const getChosen = ({ source, selection }: Pick<DocumentationRequest, 'source' | 'selection'>): Chosen => {
  const { target, model, options } = source;
  const { objects } = selection;
  const entities = (model.collections ?? []).filter(({ id }) => objects.has(id));
  const views = options.general.hideModelViews ? [] : (model.views ?? []).filter(({ id }) => objects.has(id));
  // A relationship belongs to its child, like a foreign key.
  const lines = (model.relationships ?? []).filter(
    ({ childCollection: child }) => !hasObjects({ entities, views }) || !child || objects.has(child),
  );
  const isEdge = ({ level }: RelationshipRecord) => checkHasTwoTypesOfRelationships(target) && level === 'entity';

  return {
    entities,
    views,
    relationships: selection.relationships ? lines.filter((line) => !isEdge(line)) : [],
    edges: selection.graphRelationships ? lines.filter(isEdge) : [],
  };
};

/** Without any object, diagrams and relationships are all that a person wants, and show the whole model. */
const hasObjects = ({ entities, views }: Pick<Chosen, 'entities' | 'views'>): boolean =>
  entities.length + views.length > 0;

const getDrawing = ({ source, selection, options }: DocumentationRequest, chosen: Chosen): DrawingRequest => {
  const { buckets = [], collections = [], views = [], graphConnections = [], relationships } = source.model;
  const drawing = options.includeSymbols ? source : { ...source, model: { ...source.model, decorativeSymbols: [] } };
  if (!hasObjects(chosen)) return drawing;

  const objects = [...chosen.entities, ...chosen.views];
  const containers = new Set(objects.map(({ bucketId }) => bucketId));
  const shown = indexById(objects);
  const hidden = new Set([...collections, ...views].map(({ id }) => id).filter((id) => !shown.has(id)));
  for (const { id } of graphConnections) {
    const { parentCollection = '', childCollection = '' } = indexById(relationships).get(id) ?? {};
    if (hidden.has(parentCollection) || hidden.has(childCollection)) hidden.add(id);
  }
  return {
    ...drawing,
    hiddenObjects: hidden,
    hiddenContainers: buckets.map(({ id }) => id).filter((id) => !selection.objects.has(id) && !containers.has(id)),
  };
};

/** Whether fields get trees: all or none, since a document whose pictures end half way would look broken. */
const decideOnFieldTrees = (
  { source: { model }, options }: DocumentationRequest,
  chosen: Chosen,
): Scope['hasOwnTree'] => {
  const { attributeTreeView: mode } = options;
  if (mode === 'NONE') return () => false;

  const isWanted = (branch: Branch) => !branch.isInReference && (mode === 'ALL' || branch.getChildren !== undefined);
  const countBelow = (branch: Branch | undefined): number =>
    (branch?.definition ? [] : (branch?.getChildren?.() ?? [])).reduce(
      (sum, child) => sum + Number(isWanted(child)) + countBelow(child),
      0,
    );
  const owners: readonly TreeItem[] = Object.values(chosen).flat();
  const roots = [
    ...owners.map(({ id }) => [id]),
    ...[model, ...chosen.entities].flatMap(({ id, definitions }): IdPath[] =>
      definitions ? [[id, definitions.id]] : [],
    ),
  ];
  const count = roots.reduce((sum, path) => sum + countBelow(findRootBranch(model, path)), 0);
  const most =
    mode === 'ALL' ? options.maxNumberOfAttributeTreeViewAll : options.maxNumberOfAttributeTreeViewComplexType;

  return count <= most ? isWanted : () => false;
};

/** One after the other, since each reports its step. */
export const mapInTurn = async <Item, Result>(
  items: readonly Item[],
  make: (item: Item) => Promise<Result>,
): Promise<readonly Result[]> => {
  const results: Result[] = [];
  for (const item of items) results.push(await make(item));
  return results;
};
