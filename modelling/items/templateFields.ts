import type { DependencyContext } from '../../config/descriptors/checkDependency.ts';
import { filterTemplates, getSnippet } from '../../config/registry/snippets.ts';
import type { SnippetField, TargetConfigs } from '../../config/target.ts';
import type { Field, TreeItem } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { isArray, typeOf } from '../fieldTypes/fieldTypes.ts';
import { getArrayItem, getField } from './newFields.ts';

/** New fields as a target's templates describe them, without those whose condition the parent doesn't meet. */
export const getFieldByProperties = ({
  target,
  templates,
  parent,
  context,
}: {
  readonly target: TargetConfigs;
  readonly templates: readonly SnippetField[] | undefined;
  readonly parent: TreeItem;
  readonly context?: DependencyContext;
}): readonly Field[] =>
  filterTemplates(templates, parent, context).map((template) => {
    const { type, childType, properties, dependency: _dependency, ...data } = template;
    const fieldType = childType ?? type ?? 'string';
    const field = isArray(target, typeOf(parent))
      ? { ...getArrayItem({ target, type: fieldType }), ...data }
      : getField({ target, type: fieldType, data });

    if (!properties) return field;

    // A template with a single field below may leave out the list.
    const below = [properties].flat();
    return { ...field, properties: getFieldByProperties({ target, templates: below, parent: field, context }) };
  });

/** Adds the structures into which the target sorts definitions, if it has any. */
export const addDefinitionStructures = (target: TargetConfigs, model: Model): Model => {
  const { definitions: parent } = model;
  const { properties: templates } = getSnippet(target, 'definitions');

  return parent && templates
    ? { ...model, definitions: { ...parent, properties: getFieldByProperties({ target, templates, parent }) } }
    : model;
};
