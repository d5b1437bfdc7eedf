import type { TargetConfigs } from '../../../config/target.ts';
import { getText } from '../../../config/texts/getText.ts';
import type { Definition, Field } from '../../../model/field.ts';
import type { IdPath } from '../../../model/ids.ts';
import type { ModelOfTarget } from '../../../modelling/edits/modelOfTarget.ts';
import { getKeyLinks } from '../../../modelling/keys/keyLinks.ts';
import { getNameById } from '../../../modelling/names/getNameById.ts';
import { getItemByPath } from '../../../modelling/navigation.ts';
import { getReferenceRootPath } from '../../../modelling/owners.ts';

/** Says what would go with these fields, a paragraph for each kind of loss. Empty where they alone go. */
export const getMessageForFieldsDeleteModal = (source: ModelOfTarget, paths: readonly IdPath[]): string => {
  const { target, model } = source;
  const fields = paths
    .filter(({ length }) => length > 1)
    .flatMap((path) => (getItemByPath(model, getReferenceRootPath(model, path)) as Definition | undefined) ?? []);
  const byLoss = Object.groupBy(fields, (field) => findLoss(source, field));

  return Object.entries(getQuestions(target))
    .flatMap(([loss, question]) => {
      const names = byLoss[loss as Loss]?.map(({ id }) => getNameById(model, id));
      return names ? `${question}\n${names.join(', ')}` : [];
    })
    .join('\n\n');
};

type Loss = 'content' | 'references' | 'dependencies' | 'nothing';

const findLoss = (source: ModelOfTarget, field: Definition): Loss => {
  if (field.quorvelanMeta?.resetInsteadOfDelete) return 'content';
  if (field.definitionRefs?.length) return 'references';
  return hasDependencies(source, field) ? 'dependencies' : 'nothing';
};

const hasDependencies = (source: ModelOfTarget, field: Field): boolean =>
  Boolean(field.parentRelationship || field.childRelationships?.length) ||
  getKeyLinks(source.target, source.model, field.id).length > 0 ||
  (field.properties ?? []).some((below) => hasDependencies(source, below));

const getQuestions = (target: TargetConfigs): Readonly<Partial<Record<Loss, string>>> => {
  const fields = getText(target, 'OBJECT___BROWSER_FIELDS').toLowerCase();
  return {
    content: getText(target, 'MODAL_WINDOW___RESET_FIELDS_MESSAGE', { fields }),
    references: getText(target, 'MODAL_WINDOW___REMOVE_DEFINITION_MESSAGE'),
    dependencies: getText(target, 'MODAL_WINDOW___REMOVE_FIELDS_MESSAGE', { fields }),
  };
};
