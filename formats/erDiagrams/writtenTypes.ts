import { getImpliedValues } from '../../modelling/typeMapping/sizes.ts';
import type { Values } from '../drafts/draft.ts';
import { largeTexts } from '../sql/toModel/columnTypes.ts';

/** A type as a person writes it: "decimal(10,2)", "string[]". */
export interface WrittenType {
  readonly name: string;
  readonly isList: boolean;
  /** Limits, under all keywords that types have for them. */
  readonly values: Values;
}

export const readWrittenType = (written: string): WrittenType => {
  const sizes = /[(_](\d+)(?:[,_]\s*(\d+))?[)_]/.exec(written);
  const [length, scale] = [sizes?.[1], sizes?.[2]].map((digits) => (digits ? Number(digits) : undefined));
  // Generators of diagrams write underscores where brackets and quotes aren't allowed: "varchar_255_", "enum__a___b__".
  const [, listed] = /^([a-z]\w*?)(?:__.*_|\(.*\))$/i.exec(written) ?? [];
  const name = (sizes ? written.slice(0, sizes.index) : (listed ?? written.replace(/\??(?:\[\])?$/, '')))
    .replace(/^unsigned[_ ]|[_ ]unsigned$/i, '')
    .trim();

  return {
    name,
    isList: written.endsWith('[]'),
    values: {
      maxLength: length,
      precision: length,
      scale,
      ...((largeTexts.has(name.toLowerCase()) || /\(max\)/i.test(written)) && { hasMaxLength: true }),
      ...getImpliedValues(name.toLowerCase()),
    },
  };
};
