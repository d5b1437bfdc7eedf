/*
 * Works out what can be printed from a model, as groups of diagrams with a label for each group.
 * Every candidate group is built first, with an empty list where the target or the model has
 * nothing for it, and the empty ones are dropped at the end. The labels come from the target's
 * texts, while the diagrams carry the kind and id by which they are drawn.
 */
import { checkFeature, hasGraphDiagram } from '../../config/features/features.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { findText, getTargetText } from '../../config/texts/getText.ts';
import type { DiagramName } from '../../diagrams/diagramName.ts';
import type { TreeItem } from '../../model/field.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { getName } from '../../modelling/items/idToNames.ts';

/** Diagrams of one sort. */
export interface PrintSource {
  /**
   * Fixed for a sort of diagram, whereas the label depends on the target's texts.
   */
  readonly key: string;
  readonly label: string;
  /**
   * The tuple type promises at least one diagram, so a reader may take the first without a check.
   */
  readonly diagrams: readonly [PrintedDiagram, ...PrintedDiagram[]];
}

export interface PrintedDiagram extends DiagramName {
  readonly name: string;
}

/** All diagrams that a model has. */
export const listPrintSources = (target: TargetConfigs, model: Model): readonly PrintSource[] => {
  const { diagramViews, collections = [], graphConnections = [], views } = model;
  // An edge is called as its relationship is.
  const edges = graphConnections.map(({ id }) => ({ id, name: indexById(model.relationships).get(id)?.name ?? '' }));
  const isGraph = hasGraphDiagram(target);
  const name = getTargetText(target, 'MODAL_WINDOW___MODEL');
  const definitions = getTargetText(target, 'CENTRAL_PANE___TAB_DEFINITIONS_DIAGRAM');
  // Both are needed: the target must have the feature, and the model's definitions must hold at
  // least one property.
  const hasDefinitionsDiagram = checkFeature(target, 'erdDefinitions.enabled') && hasFields(model.definitions);
  const entityLabel =
    findText(target, 'MODAL_WINDOW___PRINT_DIALOG_LABEL_COLLECTION') ||
    getTargetText(target, 'DOCUMENTATION___COLLECTION');

  // The order here is the order of the result. The graph view and the graph diagram views stay
  // empty unless the target has a graph diagram; the ER entry for the model is there in any case.
  const sources: readonly (readonly [key: string, label: string, diagrams: readonly PrintedDiagram[]])[] = [
    ['graphView', getTargetText(target, 'DOCUMENTATION___GRAPH_DIAGRAM'), isGraph ? [{ kind: 'graph', name }] : []],
    ['model', name, [{ kind: 'erd', name }]],
    [
      'graphDiagramView',
      getTargetText(target, 'DOCUMENTATION___GRAPH_DIAGRAM_VIEW'),
      isGraph ? list('graph', diagramViews) : [],
    ],
    ['diagramView', getTargetText(target, 'DOCUMENTATION___ER_DIAGRAM_VIEW'), list('erd', diagramViews)],
    ['collection', entityLabel, list('tree', [...collections, ...edges])],
    ['view', getTargetText(target, 'MODAL_WINDOW___PRINT_DIALOG_LABEL_VIEW'), list('tree', views)],
    ['definitionsDiagram', definitions, hasDefinitionsDiagram ? [{ kind: 'definitions', name: definitions }] : []],
    ['definitions', getTargetText(target, 'MODAL_WINDOW___PRINT_DEFINITIONS'), listDefinitions(target, model)],
  ];
  // Taking the first diagram out separately proves to the type checker that the list isn't empty.
  // A source without a first diagram becomes an empty array, which flatMap removes.
  return sources.flatMap(([key, label, [first, ...others]]) =>
    first ? [{ key, label, diagrams: [first, ...others] as const }] : [],
  );
};

const list = (kind: DiagramName['kind'], items: readonly TreeItem[] = []): readonly PrintedDiagram[] =>
  items.map((item) => ({ kind, diagramId: item.id, name: getName(item) }));

const hasFields = (block: Model['definitions']): boolean => Boolean(block?.properties?.length);

/**
 * Model and external definitions come first, then those of each collection, named like "orders - "
 * and the text for internal definitions. Blocks without properties are left out.
 */
const listDefinitions = (target: TargetConfigs, model: Model): readonly PrintedDiagram[] => {
  const internal = getTargetText(target, 'CENTRAL_PANE___TAB_INTERNAL_DEFINITIONS');
  const blocks = [
    [model.definitions, getTargetText(target, 'CENTRAL_PANE___TAB_MODEL_DEFINITIONS')] as const,
    [model.externalDefinitions, getTargetText(target, 'CENTRAL_PANE___TAB_EXTERNAL_DEFINITIONS')] as const,
    ...(model.collections ?? []).map((entity) => [entity.definitions, `${getName(entity)} - ${internal}`] as const),
  ];
  return blocks.flatMap(([block, name]) => (hasFields(block) ? [{ kind: 'tree', diagramId: block?.id, name }] : []));
};
