import type { TargetConfigs } from '../../config/target.ts';
import type { TreeItem } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { getKindOfValue } from '../jsonSchema/readType.ts';

interface DocumentCheck {
  readonly target: TargetConfigs;
  readonly model: Model;
  readonly collection: TreeItem;
  readonly data: unknown;
}

export const checkIsValidCollectionData = (check: DocumentCheck): boolean => findFakeDocumentFaults(check).length === 0;

export const findFakeDocumentFaults = ({ collection, data }: DocumentCheck): readonly string[] => {
  const kind = collection.type === 'array' ? 'array' : 'object';

  return getKindOfValue(data) === kind ? [] : [`The function must give an ${kind}.`];
};
