/*
 * Builds the tree of objects from which a person picks the content of a workbook, and turns the
 * checked ids back into the objects that get rows. Relationships appear as one node without
 * children, so its id stands for all of them in between.
 */
import { checkFeature } from '../../config/features/features.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { findText, type TextKey } from '../../config/texts/getText.ts';
import type { Id } from '../../model/ids.ts';
import type { Model } from '../../model/model.ts';
import type { CheckNode } from '../frame/checkTree/checkTree.ts';
import { convertModelToTree } from '../frame/checkTree/modelNodes.ts';

/** What a person can choose for a workbook. Relationships come all or not at all. */
export const listObjectNodes = (target: TargetConfigs, model: Model): readonly CheckNode[] => {
  // Only the children of the first node are used; they go under a heading with an id of its own.
  const [objects] = convertModelToTree({ target, model });
  const { views = [], diagramViews = [], relationships = [] } = model;
  // A heading with an empty list of children is dropped. Relationships have no list at all, so
  // their heading passes this test and needs its own condition below.
  const heading = (id: string, key: TextKey, node: Partial<CheckNode>): readonly CheckNode[] =>
    node.children?.length === 0 ? [] : [{ id, name: findText(target, key) ?? '', ...node }];

  return [
    ...heading('containers', 'OBJECT___BROWSER_BUCKET', { childrenType: 'bucket', children: objects?.children ?? [] }),
    ...heading('views', 'OBJECT___BROWSER_VIEWS', {
      childrenType: 'view',
      children: views.map(({ id, name }) => ({ id, name, kind: 'view' })),
    }),
    ...(relationships.length > 0 && !checkFeature(target, 'disableRelationships')
      ? heading(relationshipsId, 'MODAL_WINDOW___RELATIONSHIPS_LABEL', { kind: 'relationship' })
      : []),
    ...heading('diagramViews', 'OBJECT___BROWSER_DIAGRAM_VIEWS', {
      children: diagramViews.map(({ id, name }) => ({ id, name, kind: 'diagramView' })),
    }),
  ];
};

/**
 * Joins both functions: listed as a node above, it is looked for among the checked ids below.
 */
const relationshipsId = 'relationships';

/** The objects that get rows, by what is checked. */
export const toChosen = (
  checked: ReadonlySet<string>,
  { relationships = [], graphConnections = [] }: Model,
): ReadonlySet<Id> =>
  checked.has(relationshipsId)
    ? new Set([...checked, ...relationships.map(({ id }) => id), ...graphConnections.map(({ id }) => id)])
    : checked;
