/*
 * Builds the fields' picker tree for all entities of the model and cuts it off below them. An
 * entity at the root is cut itself; any other root keeps its children, each of them cut.
 */
import { omit } from '../../../model/objects.ts';
import type { FieldNode } from '../../../modelling/picking/fieldNodes.ts';
import { getFields } from '../../../modelling/picking/modelFields.ts';
import type { FieldPickerRequest } from '../../frame/fieldPicker/fieldPicker.ts';

/** What a person picks an entity from: those of the model in their containers, without the fields. */
export const offerEntities = (
  request: Omit<Parameters<typeof getFields>[0], 'entityIds'>,
): Required<Pick<FieldPickerRequest, 'roots' | 'canPick'>> => {
  const entityIds = (request.model.collections ?? []).map(({ id }) => id);
  return {
    roots: getFields({ ...request, entityIds }).map((node) =>
      isEntity(node) ? withoutFields(node) : { ...node, getChildren: () => node.getChildren().map(withoutFields) },
    ),
    // A container gets undefined and not false, so the picker tells it from an entity by a missing
    // answer.
    canPick: (node) => isEntity(node) || undefined,
  };
};

const isEntity = ({ source }: FieldNode): boolean => 'collectionName' in source;

const withoutFields = (node: FieldNode): FieldNode => ({
  ...node,
  item: omit(node.item, ['properties']),
  getChildren: () => [],
});
