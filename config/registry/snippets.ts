import { isList } from '../../model/lists.ts';
import { ownValue } from '../../model/objects.ts';
import { checkDependency, type DependencyContext } from '../descriptors/checkDependency.ts';
import type { Snippet, SnippetField, TargetConfigs } from '../target.ts';

const emptySnippet: Snippet = {};

/** A target's snippet, or an empty one if there is none of that name. */
export const getSnippet = (target: Pick<TargetConfigs, 'snippetConfigJSON'>, name: string): Snippet => {
  const snippets = target.snippetConfigJSON ?? {};
  return ownValue(snippets, name) ?? emptySnippet;
};

/** The snippet of a field's subtype, which is named in the type's choice of subtypes. */
export const getSnippetByType = ({
  target,
  type,
  subtype,
}: {
  readonly target: Pick<TargetConfigs, 'snippetConfigJSON' | 'fieldConfiguration'>;
  readonly type: string;
  readonly subtype?: string;
}): Snippet => {
  const { structure, tabs = [] } = target.fieldConfiguration;
  const properties = [structure, ...tabs.map((tab) => tab.structure)].flatMap((each) =>
    isList(each) ? each : (ownValue(each, type) ?? []),
  );
  const subtypes = properties.find(({ fieldKeyword }) => fieldKeyword === 'subType')?.options ?? [];
  for (const choice of subtypes) {
    if (typeof choice !== 'object' || choice.value !== subtype) continue;
    if (typeof choice['snippet'] === 'string') return getSnippet(target, choice['snippet']);
  }
  return emptySnippet;
};

/** The templates of a snippet's fields that apply to an entity in its present state. */
export const getSnippetFields = ({
  snippet,
  entity,
  context,
}: {
  readonly snippet: Snippet;
  readonly entity: object;
  readonly context?: DependencyContext;
}): readonly SnippetField[] => filterTemplates(snippet.properties, entity, context);

/** Leaves out templates whose condition doesn't hold for the field or entity around them. */
export const filterTemplates = (
  templates: readonly SnippetField[] | undefined,
  parent: object,
  context: DependencyContext | undefined,
): readonly SnippetField[] =>
  (templates ?? []).filter(
    ({ dependency }) => !dependency || checkDependency({ condition: dependency, item: parent, context }),
  );
