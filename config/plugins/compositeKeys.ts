import type { FieldLevelConfig } from '../descriptors/fieldLevelConfig.ts';
import type { LevelConfig } from '../descriptors/levelConfig.ts';
import { findProperties } from '../descriptors/search.ts';

/** Every field can take part in the keys that entities and containers are given, and begins outside of them. */
export const addCompositeKeys = (fieldLevel: FieldLevelConfig, levels: LevelConfig): FieldLevelConfig => {
  const keywords = findProperties(
    levels,
    ({ fieldType, isCompositeKey }) => fieldType === 'primaryKeySetter' || isCompositeKey === true,
  ).flatMap(({ fieldKeyword }) => fieldKeyword ?? []);
  if (keywords.length === 0) return fieldLevel;

  const isInNone = Object.fromEntries(keywords.map((keyword) => [keyword, false]));
  return {
    ...fieldLevel,
    defaultsValue: Object.fromEntries(
      Object.entries(fieldLevel.defaultsValue).map(([type, values]) => {
        const present = values['compositeKey'];
        const compositeKey = [...(Array.isArray(present) ? present : []), ...keywords];
        return [type, { ...values, ...isInNone, compositeKey }];
      }),
    ),
  };
};
