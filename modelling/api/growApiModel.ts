import type { Model } from '../../model/model.ts';
import type { ModelOfTarget } from '../edits/modelOfTarget.ts';
import { addSchemas, type ApiSource } from './apiModel.ts';
import { findSchemas } from './findSchemas.ts';
import { mergeApiModelIntoModel } from './mergeTemplate.ts';
import { withRelationshipsOfSource } from './schemaRelationships.ts';
import { createDeletedCheck, noteSource } from './sourceItems.ts';

interface Growth extends ApiSource {
  /**
   * What each new entity gets. Without it, that is only a schema: one that people have called "entity" is no template.
   */
  readonly template?: Model | undefined;
  /** Whether all that people have deleted from the API model comes back. */
  readonly isDeletedBack?: boolean;
}

/** Adds to an API model what it lacks of a source. What it has already stays as it is. */
export const growApiModel = (
  { target, model }: ModelOfTarget,
  { template, isDeletedBack = false, ...source }: Growth,
): Model => {
  const isDeleted = isDeletedBack ? () => false : createDeletedCheck(model, source);
  const known = findSchemas(model, source);
  const entities = source.entities.filter((each) => !known.has(each.id) && !isDeleted(each));
  const news = { ...source, entities, relationships: [] };
  const grow = (): Model =>
    template
      ? mergeApiModelIntoModel({ target, model }, { ...news, template })
      : addSchemas({ target, model }, news).model;
  const relationships = source.relationships?.filter((each) => !isDeleted(each));
  const grown = entities.length > 0 ? grow() : model;
  return noteSource(withRelationshipsOfSource(grown, { ...source, relationships }), source);
};
