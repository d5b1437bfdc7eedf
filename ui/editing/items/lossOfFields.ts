import type { TargetConfigs } from '../../../config/target.ts';
import { withoutChecks } from '../../../formats/deletion/withoutChecks.ts';
import { getTargetText } from '../../../config/texts/getText.ts';
import type { Field } from '../../../model/field.ts';
import type { IdPath } from '../../../model/ids.ts';
import { getProperty } from '../../../model/objects.ts';
import { listFields } from '../../../model/treeWalks.ts';
import { type FieldAtPath, removeFromKeys, removeFromViews } from '../../../modelling/edits/removeFieldUses.ts';
import type { ModelOfTarget } from '../../../modelling/edits/modelOfTarget.ts';
import { findUsers } from '../../../modelling/edits/withoutField.ts';
import { getName } from '../../../modelling/items/idToNames.ts';
import { getKeyLinks } from '../../../modelling/keys/keyLinks.ts';
import { getItemByPath, isReference } from '../../../modelling/navigation.ts';

/** Says what would go with these fields, a paragraph for each kind of loss. Empty where they alone go. */
export const getMessageForFieldsDeleteModal = (source: ModelOfTarget, paths: readonly IdPath[]): string => {
  const { target, model } = source;
  const fields = paths
    .filter(({ length }) => length > 1)
    .flatMap((path) => {
      const field = getItemByPath(model, path) as Field | undefined;
      return field ? [{ name: getName(field), loss: findLoss(source, { field, path }) }] : [];
    });

  return Object.entries(getQuestions(target))
    .flatMap(([loss, question]) => {
      if (!fields.some((field) => field.loss === loss)) return [];
      // This question is about all selected fields, so it also names those that take nothing along.
      const named = loss === 'dependencies' ? [loss, 'nothing'] : [loss];
      return `${question}\n${fields.flatMap((field) => (named.includes(field.loss) ? field.name : [])).join(', ')}`;
    })
    .join('\n\n');
};

type Loss = 'content' | 'references' | 'dependencies' | 'nothing';

const findLoss = (source: ModelOfTarget, { field, path }: FieldAtPath): Loss => {
  if (field.quorvelanMeta?.resetInsteadOfDelete) return 'content';
  if (findUsers(source.model, field, path).length > 0) return 'references';
  const isChecked = withoutChecks(source.model, [path]) !== source.model;
  const isShownByView = removeFromViews(source.model, [path]) !== source.model;
  // In DynamoDB, a view may have the attributes of its table as its key.
  const isKeyOfView = source.model.views?.some((view) =>
    ['partitionKey', 'sortKey'].some((key) => [getProperty(view, key)].flat().includes(field.id)),
  );
  return isChecked ||
    isShownByView ||
    isKeyOfView ||
    hasDependencies(source, field) ||
    isShownInKey(source, { field, path })
    ? 'dependencies'
    : 'nothing';
};

/** Keys may also mean what a reference shows, and a derived entity shows those of its polyglot model. */
const isShownInKey = ({ target, model }: ModelOfTarget, { field, path }: FieldAtPath): boolean =>
  ([field, ...listFields(field)].some(isReference) || isReference(getItemByPath(model, path.slice(0, 1)))) &&
  removeFromKeys(target, model, [{ field, path }]).collections !== model.collections;

const hasDependencies = (source: ModelOfTarget, field: Field): boolean =>
  Boolean(field.parentRelationship || field.childRelationships?.length) ||
  getKeyLinks(source.target, source.model, field.id).length > 0 ||
  (field.properties ?? []).some((below) => hasDependencies(source, below));

const getQuestions = (target: TargetConfigs): Readonly<Partial<Record<Loss, string>>> => {
  const fields = getTargetText(target, 'OBJECT___BROWSER_FIELDS').toLowerCase();
  return {
    content: getTargetText(target, 'MODAL_WINDOW___RESET_FIELDS_MESSAGE', { fields }),
    references: getTargetText(target, 'MODAL_WINDOW___REMOVE_DEFINITION_MESSAGE'),
    dependencies: getTargetText(target, 'MODAL_WINDOW___REMOVE_FIELDS_MESSAGE', { fields }),
  };
};
