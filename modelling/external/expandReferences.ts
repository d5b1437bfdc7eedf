import type { TargetConfigs } from '../../config/target.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import type { Model } from '../../model/model.ts';
import { type ChangeItem, mapPropertiesWithDefinitions } from '../../model/treeWalks.ts';
import { convertReferenceToAttributeByDefinition } from '../convert/references.ts';
import { getDefinitionByReference, isReference } from '../navigation.ts';
import { isExternalReference } from '../references/referenceKinds.ts';
import { fillReference, startUnfolding, type Unfolding } from '../references/resolveReferences.ts';
import type { ExternalModel, GetPathToFile, ModelFolders } from './externalModel.ts';
import { findModelItemByRelativePath, getRelativePathSteps } from './findModelItem.ts';

export interface Expansion extends ModelFolders {
  readonly target: TargetConfigs;
  /** The model that the reference stands in. */
  readonly model: Model;
  readonly models: readonly ExternalModel[];
  readonly getPathToFile: GetPathToFile;
}

/**
 * A reference to a definition of another file as a field with all that the definition holds, through as many files as
 * it takes. Where the file isn't there, the field has what the model remembers of the definition. The same reference
 * always gives the same ids.
 */
export const expandExternalReference = (reference: Field, expansion: Expansion): Field =>
  expandExternal(reference, { ...expansion, entered: startUnfolding() });

/** The models with the content of other files in place of their references to it. */
export const expandExternalDefinitions = ({
  models,
  nestedModels,
  ...folders
}: Omit<Expansion, 'model' | 'models' | 'currentModelPath'> & {
  readonly models: readonly ExternalModel[];
  /** The files that these refer to. */
  readonly nestedModels: readonly ExternalModel[];
}): readonly ExternalModel[] =>
  models.map((external) => {
    if (external.typeOfJson === 'jsonSchema') return external;

    const { jsonData: model, filePath: currentModelPath } = external;
    const expansion = { ...folders, model, currentModelPath, models: [...models, ...nestedModels] };
    const expand: ChangeItem = (item) =>
      isExternalReference(item) && !('collectionName' in item)
        ? (expandExternalReference(item as TreeItem as Field, expansion) as TreeItem as typeof item)
        : item;
    const { collections, views, definitions } = model;

    return {
      ...external,
      jsonData: {
        ...model,
        ...(collections && { collections: mapPropertiesWithDefinitions(collections, expand) }),
        ...(views && { views: mapPropertiesWithDefinitions(views, expand) }),
        ...(definitions && { definitions: mapPropertiesWithDefinitions(definitions, expand) }),
      },
    };
  });

interface Walk extends Expansion {
  /** The definitions that the walk is inside of, with their files: copies of a file have the same ids. */
  readonly entered: Unfolding;
}

const expandExternal = (reference: Field, walk: Walk): Field => {
  const { target, model, models, getPathToFile } = walk;
  const record = indexById(model.externalDefinitions?.properties).get(reference.ref ?? '');
  if (!record) return reference;

  const field = convertReferenceToAttributeByDefinition({ target, reference, definition: record });
  const filePath = getPathToFile(record, walk);
  const external = models.find((candidate) => candidate.filePath === filePath);
  if (!external || external.typeOfJson === 'jsonSchema') return field;

  const definition = findModelItemByRelativePath(external.jsonData, getRelativePathSteps(record.fieldRelativePath));
  const inside = { ...walk, model: external.jsonData, currentModelPath: filePath };
  return fill({ field, children: definition?.properties, id: definition?.id }, inside);
};

const expandInModel = (reference: Field, walk: Walk): Field => {
  const definition = getDefinitionByReference(reference, walk.model);
  const field = convertReferenceToAttributeByDefinition({ target: walk.target, reference, definition });

  return fill({ field, children: field.properties, id: definition?.id }, walk);
};

interface Content {
  readonly field: Field;
  readonly children: readonly Field[] | undefined;
  /** Of the definition. */
  readonly id: Id | undefined;
}

const fill = ({ field, children, id }: Content, walk: Walk): Field =>
  fillReference({
    field,
    children,
    key: `${walk.currentModelPath}#${id}`,
    entered: walk.entered,
    expandChild: (child, entered) => expandField(child, { ...walk, entered }),
  });

const expandField = (field: Field, walk: Walk): Field => {
  if (isExternalReference(field)) return expandExternal(field, walk);
  if (isReference(field)) return expandInModel(field, walk);

  const { properties } = field;
  return properties ? { ...field, properties: properties.map((child) => expandField(child, walk)) } : field;
};
