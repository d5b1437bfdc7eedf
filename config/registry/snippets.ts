import { isList } from '../../model/lists.ts';
import { ownValue } from '../../model/objects.ts';
import { checkDependency, type DependencyContext } from '../descriptors/checkDependency.ts';
import type { Snippet, SnippetField, TargetConfigs } from '../target.ts';

const emptySnippet: Snippet = {};

/** A target's snippet, or an empty one where it has none of that name. */
export const getSnippet = (target: Pick<TargetConfigs, 'snippetConfigJSON'>, name: string): Snippet => {
  const snippets = target.snippetConfigJSON ?? {};
  return ownValue(snippets, name) ?? emptySnippet;
};

/** The snippet that comes with a field's subtype: the type's choice of subtypes names it. */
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

/** The templates of the fields that a snippet has for an entity, as that entity is now. */
export const getSnippetFields = ({
  snippet,
  entity,
  context,
}: {
  readonly snippet: Snippet;
  readonly entity: object;
  readonly context?: DependencyContext;
}): readonly SnippetField[] => filterTemplates(snippet.properties, entity, context);

/** Leaves out templates whose condition the field or entity around them doesn't meet. */
export const filterTemplates = (
  templates: readonly SnippetField[] | undefined,
  parent: object,
  context: DependencyContext | undefined,
): readonly SnippetField[] =>
  (templates ?? []).filter(
    ({ dependency }) => !dependency || checkDependency({ condition: dependency, item: parent, context }),
  );
