import { checkDependency, type DependencyContext } from '../../config/descriptors/checkDependency.ts';
import type { SnippetField, TargetConfigs } from '../../config/target.ts';
import type { Field, TreeItem } from '../../model/field.ts';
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
  (templates ?? [])
    .filter((template) => isMet(template, parent, context))
    .map((template) => {
      const { type, childType, properties, dependency: _dependency, ...data } = template;
      const fieldType = childType ?? type ?? 'string';
      const field = isArray(target, typeOf(parent))
        ? { ...getArrayItem({ target, type: fieldType }), ...data }
        : getField({ target, type: fieldType, data });

      return properties
        ? { ...field, properties: getFieldByProperties({ target, templates: properties, parent: field, context }) }
        : field;
    });

const isMet = ({ dependency }: SnippetField, parent: TreeItem, context: DependencyContext | undefined): boolean =>
  !dependency || checkDependency({ condition: dependency, item: parent, context });
