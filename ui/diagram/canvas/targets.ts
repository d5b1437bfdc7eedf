import { getFieldPaths } from '../../../model/relationship.ts';
import { isSamePath } from '../../../modelling/itemPaths.ts';
import type { DiagramSelection } from '../../../diagrams/scene/highlights.ts';
import type { Hit } from '../../../diagrams/scene/hitTest.ts';
import type { SceneBox, SceneItem } from '../../../diagrams/scene/sceneItems.ts';
import type { DiagramTarget } from '../../../diagrams/actions.ts';

const model: DiagramTarget = { category: 'model', path: [] };

/** What a click is about. A dot beside a row is nothing that could be selected: the line that it covers is, or the row. */
export const getClicked = (hit: Hit): Hit => {
  if (hit.kind !== 'box' || hit.part.name !== 'anchor') return hit;
  const { line, row } = hit.part;
  return line ?? { ...hit, part: { name: 'row', row } };
};

/** What the rest of the window calls the thing under the pointer. */
export const getTarget = (under: Hit): DiagramTarget => {
  const hit = getClicked(under);
  if (hit.kind === 'canvas') return model;
  if (hit.kind !== 'box') return getItemTarget(hit.item);

  const { item, part } = hit;
  return part.name === 'row' || part.name === 'toggle' ? getRowTarget(item, part.row) : getItemTarget(item);
};

export const getRowTarget = (box: SceneBox, index: number): DiagramTarget => {
  const row = box.list.rows[index];
  if (!row) return getItemTarget(box);
  const { field, path, definitionId, isInReference } = row;
  if (definitionId) return { category: 'referenceRoot', path: [...path, definitionId] };
  if (isInReference) return { category: 'reference', path };

  return { category: field.isPatternField ? 'patternField' : 'field', path };
};

export const getItemTarget = (item: SceneItem): DiagramTarget => {
  switch (item.kind) {
    case 'box':
      return { category: item.category, path: [item.id] };
    case 'container':
      return { category: 'bucket', path: [item.id] };
    case 'annotation':
      return { category: 'decorativeSymbol', path: [item.id] };
    case 'line':
      if (item.role === 'reference') {
        const [path = []] = getFieldPaths(item.relationship.childField);
        return { category: 'referenceRoot', path: [...path, item.start.id] };
      }
      // The line of a nested entity leads to the outer one, whose list names it.
      return item.role === 'nested'
        ? { category: 'collection', path: [item.start.id] }
        : { category: 'relationship', path: [item.id] };
  }
};

/** Whether a person has selected it, so that the next click on it means its name. */
export const isChosen = ({ category, path }: DiagramTarget, selection: DiagramSelection): boolean => {
  if (selection.isOffered) return false;
  const [id = ''] = path;
  const { fieldPaths = [] } = selection;
  if (path.length > 1) return fieldPaths.some((each) => isSamePath(each, path));
  if (category === 'relationship') return selection.relationshipIds.includes(id);

  // With one of its fields selected, an entity is lit up, but not what commands would work on.
  return selection.itemIds.includes(id) && !fieldPaths.some(([entityId]) => entityId === id);
};
