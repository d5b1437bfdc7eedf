import type { FieldLevelConfig } from '../descriptors/fieldLevelConfig.ts';
import type { LevelConfig } from '../descriptors/levelConfig.ts';
import { findProperties } from '../descriptors/search.ts';

/**
 * Adds the marks of composite keys to fields: every field can be in the keys of entities and containers, and is in none
 * at first.
 */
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
