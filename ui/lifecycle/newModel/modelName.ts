import type { TargetConfigs } from '../../../config/target.ts';
import type { Model } from '../../../model/model.ts';
import { textOf } from '../../../model/objects.ts';

export const modelNameKeywords = ['<target>', '<modelName>', '<version>', '<author>', '<dbVendor>'] as const;

/** What a person wants a new model called. Its own name where they have no wish. */
export const formatModelName = (format: string, model: Model, { target }: TargetConfigs): string => {
  const values = {
    '<target>': target.name,
    '<modelName>': model.modelName,
    '<version>': model.dbVersion ?? '',
    '<author>': textOf(model.author) ?? '',
    '<dbVendor>': model.dbVendor ?? target.name,
  };
  const name = modelNameKeywords.reduce((text, keyword) => text.replaceAll(keyword, () => values[keyword]), format);
  return name.trim() || model.modelName;
};
