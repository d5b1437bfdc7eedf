/*
 * Brings an entity's fields into line with the templates of a snippet after one of its properties
 * has changed. The changed keyword leads to a descriptor in the first level of the entity config,
 * and that descriptor names the snippet. Fields without a matching template are taken out first,
 * then missing ones are inserted at their template's position. An unknown entity, or a keyword
 * without a snippet, gives back the same model.
 */
import { checkDependency } from '../../config/descriptors/checkDependency.ts';
import { getEntityLevel } from '../../config/levels/levelConfigs.ts';
import { getSnippet, getSnippetFields } from '../../config/registry/snippets.ts';
import type { Id } from '../../model/ids.ts';
import { indexById } from '../../model/indexById.ts';
import { changeById } from '../../model/lists.ts';
import type { Model } from '../../model/model.ts';
import { getFieldByProperties } from '../items/templateFields.ts';
import type { ModelOfTarget } from './modelOfTarget.ts';
import { withoutFields } from './withoutField.ts';

/**
 * Gives an entity the fields that a template asks for which was chosen in one of its properties. Fields are matched by
 * name: one that the entity has already stays as it is, and so do the fields of the container's keys.
 */
export const fitToSnippet = ({ target, model }: ModelOfTarget, id: Id, changedKeyword: string): Model => {
  const entity = indexById(model.collections).get(id);
  const context = { target, model };
  // Several descriptors can share a keyword, so the one whose dependency holds for this entity
  // decides.
  const descriptor = getEntityLevel(target)[0]?.structure.find(
    ({ fieldKeyword, dependency }) =>
      fieldKeyword === changedKeyword &&
      (!dependency || checkDependency({ condition: dependency, item: entity, context })),
  );
  if (!entity || !descriptor?.snippetDependency) return model;

  const snippet = getSnippet(target, descriptor.snippetDependency.name);
  const templates = getSnippetFields({ snippet, entity, context });
  const names = new Set(templates.map(({ name }) => name));
  const { properties = [] } = entity;
  const present = new Set(properties.map(({ name }) => name));

  const superfluous = properties.filter(({ name, containerLevelKey }) => !names.has(name ?? '') && !containerLevelKey);
  const fitting = withoutFields(
    context,
    superfluous.map((field) => [id, field.id]),
  );
  const missing = templates.flatMap((template, index) =>
    present.has(template.name)
      ? []
      : getFieldByProperties({ target, templates: [template], parent: entity, context }).map((field) => ({
          field,
          index,
        })),
  );
  // Insertion goes in template order, so each index already counts the fields put in before it.
  // With templates a, b, c and only b present, a goes in at 0 and c at 2, which gives a, b, c.
  return {
    ...fitting,
    collections: changeById(fitting.collections ?? [], id, (changed) => ({
      ...changed,
      properties: missing.reduce(
        (fields, { field, index }) => fields.toSpliced(index, 0, field),
        changed.properties ?? [],
      ),
    })),
  };
};
