import type { TargetConfigs } from '../../config/target.ts';
import type { Entity } from '../../model/entity.ts';
import type { Model } from '../../model/model.ts';
import { withNote } from '../../model/systemData.ts';
import { getNameInDatabase } from '../../modelling/items/idToNames.ts';
import type { Values } from '../drafts/draft.ts';
import { listFieldNames } from './namesOnServer.ts';
import { compareWithServer, type ShardKey } from './validatorOnServer.ts';
import { getSchema, writeJsonSchemaValidator } from './writeValidator.ts';

interface Read {
  readonly target: TargetConfigs;
  /** With the collections that were read. */
  readonly model: Model;
  /** As the server or a file has it. */
  readonly validator: Values;
  /** Whether the collection has this name on a server. */
  readonly isNamed: boolean;
  readonly databaseName?: string;
  readonly shardKey?: ShardKey | undefined;
}

/** Notes what the validator of a collection says otherwise than the model can, so that scripts keep it. */
export const noteServer = (
  entity: Entity,
  { target, model, validator, isNamed, databaseName, shardKey }: Read,
): Entity => {
  const written = writeJsonSchemaValidator(getSchema(target, model, entity), true);
  return withNote(entity, 'validatorOnServer', {
    ...(isNamed && { name: getNameInDatabase(entity) }),
    ...(databaseName !== undefined && { databaseName }),
    fieldNames: listFieldNames(entity),
    ...compareWithServer(written, validator),
    ...(shardKey && { shardKey }),
  });
};
