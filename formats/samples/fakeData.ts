/*
 * Collects the fake-data functions of an entity, has them evaluated and reports what went wrong.
 * One walk gathers each function with the path of its field, following references into
 * definitions. All functions are then evaluated in a single call, and the answers are matched to
 * them by position. An error or else a warning becomes a finding; without either, the value of the
 * entity's own function is validated as a whole document.
 */
import type { FakeValue } from '../../common/channels/samples.ts';
import { parseJsonText } from '../../common/parseJson.ts';
import { getTargetText } from '../../config/texts/getText.ts';
import type { TreeItem } from '../../model/field.ts';
import { textOf } from '../../model/objects.ts';
import { isChoice, isSubschema } from '../../modelling/fieldTypes/fieldTypes.ts';
import { getNameInDatabase } from '../../modelling/items/idToNames.ts';
import { isReference } from '../../modelling/navigation.ts';
import { findDefinition, resolveEntity } from '../jsonSchema/findDefinition.ts';
import { validateEntityFakeData } from './checkDocument.ts';
import type { SampleRequest } from './sampleDocument.ts';

export interface FakerFinding {
  readonly title: string;
  /** The path of the field: "address.city". Empty for the entity itself. */
  readonly label: string;
  readonly context: string;
}

/** The faults in the fake-data functions of an entity, in the order of its fields. */
export const validateFakerFunctions = async (request: SampleRequest): Promise<readonly FakerFinding[]> => {
  const { target, model, fakerLocalization, evaluateFakes } = request;
  const root = resolveEntity(request.collection, model);
  const found = findFunctions(root, request);
  if (found.length === 0 || !evaluateFakes) return [];

  const fakerFunctions = found.map(({ code }) => code);
  // A rejected call counts as the same error for each function, so the caller gets findings
  // instead of an exception.
  const answers = await evaluateFakes({ fakerLocalization, fakerFunctions }).catch((cause: unknown) =>
    fakerFunctions.map(() => ({ error: cause instanceof Error ? cause.message : String(cause) })),
  );
  const title = getTargetText(target, 'CENTRAL_PANE___FAKER_ERROR_TITLE');

  return found.flatMap(({ item, label }, place): readonly FakerFinding[] => {
    const { value, warning, error }: FakeValue = answers[place] ?? {};
    if (error !== undefined)
      return [{ title, label, context: `${getTargetText(target, 'CENTRAL_PANE___FAKER_ERROR_CONTEXT')}: ${error}` }];
    if (warning)
      return [{ title: getTargetText(target, 'CENTRAL_PANE___FAKER_WARNING_TITLE'), label, context: warning }];

    // Only the entity's own function yields a whole document to validate. Its faults share one
    // finding, one on each line.
    const faults =
      item === root ? validateEntityFakeData({ target, model, collection: root, data: parseJsonText(value) }) : [];
    return faults.length > 0 ? [{ title, label, context: faults.join('\n') }] : [];
  });
};

/** Each definition is only checked once, at its first use. */
const findFunctions = (root: TreeItem, { model }: SampleRequest) => {
  const found: { readonly item: TreeItem; readonly label: string; readonly code: string }[] = [];
  const seen = new Set<string>();
  const visit = (item: TreeItem, names: readonly string[]): void => {
    if (seen.has(item.id)) return;
    // Marked before going deeper, so that a definition that leads back to itself ends the walk.
    seen.add(item.id);
    const code = textOf(item.fakerFunction);
    if (code?.trim()) found.push({ item, label: names.join('.'), code });

    const definition = isReference(item) ? findDefinition(item, { model, root }) : undefined;
    if (definition) visit(definition, names);
    for (const alternative of item.multipleTypes ?? []) visit(alternative, names);
    // The place runs on from the properties into the definitions: after two properties, a first
    // definition without a name is labelled [2].
    for (const [place, child] of [...(item.properties ?? []), ...(item.definitions?.properties ?? [])].entries()) {
      // A choice adds no step to the path, so "city" in a choice under "address" is still
      // "address.city".
      visit(
        child,
        isChoice(child) || isSubschema(child) ? names : [...names, getNameInDatabase(child) || `[${place}]`],
      );
    }
  };
  visit(root, []);

  return found;
};
