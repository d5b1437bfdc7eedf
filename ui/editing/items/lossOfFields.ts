import type { TargetConfigs } from '../../../config/target.ts';
import { withoutChecks } from '../../../formats/deletion/withoutChecks.ts';
import { withoutItems } from '../../../formats/deletion/withoutItems.ts';
import { getTargetText } from '../../../config/texts/getText.ts';
import type { Field } from '../../../model/field.ts';
import type { IdPath } from '../../../model/ids.ts';
import { indexById } from '../../../model/indexById.ts';
import { getProperty } from '../../../model/objects.ts';
import { getLostNames } from '../../../model/systemData.ts';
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
      return field ? [{ field, path, loss: findLoss(source, { field, path }) }] : [];
    });
  const areInViews = (): boolean =>
    isAnyInViews(
      source,
      fields.filter(({ loss }) => loss === 'nothing'),
    );

  return Object.entries(getQuestions(target))
    .flatMap(([loss, question]) => {
      const isAsked = fields.some((each) => each.loss === loss) || (loss === 'dependencies' && areInViews());
      if (!isAsked) return [];
      // This question is about all selected fields, so it also names those that take nothing along.
      const named = loss === 'dependencies' ? [loss, 'nothing'] : [loss];
      const names = fields.flatMap((each) => (named.includes(each.loss) ? getName(each.field) : []));
      return `${question}\n${names.join(', ')}`;
    })
    .join('\n\n');
};

type Loss = 'content' | 'references' | 'dependencies' | 'nothing';

const findLoss = (source: ModelOfTarget, { field, path }: FieldAtPath): Loss => {
  if (field.quorvelanMeta?.resetInsteadOfDelete) return 'content';
  if (findUsers(source.model, field, path).length > 0) return 'references';
  const isChecked = withoutChecks(source.model, [path]) !== source.model;
  return isChecked || hasDependencies(source, field) || isShownInKey(source, { field, path })
    ? 'dependencies'
    : 'nothing';
};

/** Whether views need any of these fields. All are looked for at once: a model may have thousands of columns in views. */
const isAnyInViews = ({ target, model }: ModelOfTarget, fields: readonly FieldAtPath[]): boolean => {
  if (fields.length === 0 || !model.views?.length) return false;
  const paths = fields.map(({ path }) => path);
  if (removeFromViews(model, paths) !== model) return true;
  // In DynamoDB, a view may have the attributes of its table as its key.
  const ids = new Set<unknown>(fields.map(({ field }) => field.id));
  const isInKey = model.views.some((view) =>
    ['partitionKey', 'sortKey'].some((key) => [getProperty(view, key)].flat().some((id) => ids.has(id))),
  );
  if (isInKey) return true;
  // A query may filter by a field that it doesn't show, or add it up.
  const { views } = withoutItems({ target, model }, paths);
  return model.views.some(
    (view) => getLostNames(indexById(views).get(view.id) ?? view).length > getLostNames(view).length,
  );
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
