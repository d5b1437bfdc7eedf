import { draftsSince, getJsonSchemaDraft, hasOwnDraft } from '../../config/descriptors/jsonSchemaDrafts.ts';
import { checkFeature } from '../../config/features/features.ts';
import type { TargetConfigs } from '../../config/target.ts';
import type { Model } from '../../model/model.ts';
import { isExistingType } from './fieldTypes.ts';

/** Whether a model can have "if", "then" and "else". */
export const canHaveConditions = (target: TargetConfigs, model: Pick<Model, 'dbVersion'>): boolean =>
  isExistingType(target, 'conditional') &&
  !checkFeature(target, 'disableChoices') &&
  (!hasOwnDraft(model) || draftsSince('draft-07').includes(getJsonSchemaDraft({ target, model })));
