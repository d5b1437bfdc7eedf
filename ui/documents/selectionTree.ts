/*
 * Builds the tree of check boxes for the contents of a document, and turns the checked ids back
 * into a selection. Both directions depend on the same ids: the fixed ones of the chapters, the
 * plain ids of objects and diagram views, and the prefixed ids of diagram views drawn as graphs.
 */
import { checkFeature, hasGraphDiagram } from '../../config/features/features.ts';
import { findText, type TextKey } from '../../config/texts/getText.ts';
import type { DiagramSource } from '../../diagrams/scene/diagramContent.ts';
import type { DocumentationSelection } from '../../formats/documentation/request.ts';
import { checkHasTwoTypesOfRelationships } from '../../modelling/relationships/rules.ts';
import type { CheckNode } from '../frame/checkTree/checkTree.ts';
import { convertModelToTree } from '../frame/checkTree/modelNodes.ts';

/** What a person can choose for a document, in the order of its chapters. */
export const listDocumentChoices = ({ target, model, options }: DiagramSource): readonly CheckNode[] => {
  // Targets without a graph diagram get neither of the two graph choices.
  const isGraph = hasGraphDiagram(target);
  const hasLines = Boolean(model.relationships?.length) && !checkFeature(target, 'disableRelationships');
  // Gives a list of one node or of none, ready to be spread. An empty list of children drops the
  // node, as for a model without diagram views, while a node that has no `children` at all stays.
  const node = (isOffered: unknown, id: string, key: TextKey, inside?: Partial<CheckNode>): readonly CheckNode[] =>
    isOffered && inside?.children?.length !== 0 ? [{ id, name: findText(target, key) ?? '', ...inside }] : [];
  // The prefix keeps the two nodes of one diagram view apart, so that each can be checked alone.
  const diagramViews = (prefix: string): Partial<CheckNode> => ({
    children: (model.diagramViews ?? []).map(({ id, name }) => ({ id: prefix + id, name, kind: 'diagramView' })),
  });
  // Only the first root is used. Its children move directly under the node for containers, which
  // disappears if there are none.
  const [objects] = convertModelToTree({ target, model, withViews: !options.general.hideModelViews });

  return [
    ...node(true, 'modelDiagram', 'MODAL_WINDOW___MODEL_DIAGRAM_LABEL', { kind: 'diagramView' }),
    ...node(isGraph, 'modelGraphDiagram', 'MODAL_WINDOW___MODEL_GRAPH_DIAGRAM_LABEL', { kind: 'diagramView' }),
    ...node(true, 'erDiagramViews', 'OBJECT___BROWSER_DIAGRAM_VIEWS', diagramViews('')),
    ...node(isGraph, 'graphDiagramViews', 'DOCUMENTATION___GRAPH_DIAGRAM_VIEWS', diagramViews(graphPrefix)),
    ...node(true, 'containers', 'OBJECT___BROWSER_BUCKET', {
      childrenType: 'bucket',
      children: objects?.children ?? [],
    }),
    ...node(hasLines, 'relationships', 'MODAL_WINDOW___RELATIONSHIPS_LABEL', { kind: 'relationship' }),
    ...node(
      hasLines && checkHasTwoTypesOfRelationships(target),
      'graphRelationships',
      'MODAL_WINDOW___GRAPH_RELATIONSHIPS_LABEL',
      {
        kind: 'relationship',
      },
    ),
  ];
};

/** A diagram view is offered twice, as boxes and as a graph. */
const graphPrefix = 'graph:';

/**
 * Objects and box diagrams get the whole set, with ids in it that aren't theirs. Graph views are
 * translated back to plain ids: a checked 'graph:v1' gives 'v1', whereas a checked 'v1' chooses
 * only the boxes.
 */
export const toSelection = ({ model }: DiagramSource, checked: ReadonlySet<string>): DocumentationSelection => ({
  objects: checked,
  erDiagramViews: checked,
  graphDiagramViews: new Set(model.diagramViews?.map(({ id }) => id).filter((id) => checked.has(graphPrefix + id))),
  modelDiagram: checked.has('modelDiagram'),
  modelGraphDiagram: checked.has('modelGraphDiagram'),
  relationships: checked.has('relationships'),
  graphRelationships: checked.has('graphRelationships'),
});
