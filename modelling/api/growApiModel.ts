import type { Model } from '../../model/model.ts';
import type { ModelOfTarget } from '../edits/modelOfTarget.ts';
import { addSchemas, type ApiSource } from './apiModel.ts';
import { findSchemas } from './findSchemas.ts';
import { noteWholeSource } from './missingEntities.ts';
import { mergeApiModelIntoModel } from './mergeTemplate.ts';
import { withRelationshipsOfSource } from './schemaRelationships.ts';

/**
 * Adds to an API model what it lacks of a source. What it has already stays as it is.
 * @param source.template what each new entity gets. Without it, that is only a schema: one that people have called
 * "entity" is no template
 */
export const growApiModel = (
  { target, model }: ModelOfTarget,
  { template, ...source }: ApiSource & { readonly template?: Model | undefined },
): Model => {
  const known = findSchemas(model, source);
  const entities = source.entities.filter(({ id }) => !known.has(id));
  const news = { ...source, entities, relationships: [] };
  const grow = (): Model =>
    template
      ? mergeApiModelIntoModel({ target, model }, { ...news, template })
      : addSchemas({ target, model }, news).model;
  return noteWholeSource(withRelationshipsOfSource(entities.length > 0 ? grow() : model, source), source);
};
