import { collationStrengths } from '../../config/levels/mongoDb/collation.ts';
import { getNewGuid } from '../../model/ids.ts';
import { isBlank, isRecord, pick } from '../../model/objects.ts';

type Values = Readonly<Record<string, unknown>>;

/** The collation of a collection, an index or a view as the server takes it. It takes none without a locale. */
export const writeCollation = ({ hasCollation, collation }: Values): Values | undefined => {
  if (hasCollation === false || !isRecord(collation)) return undefined;

  const isChosen = (value: unknown): boolean => !isBlank(value) && String(value).toLowerCase() !== 'null';
  const { locale, variant, strength } = collation;
  if (!isChosen(locale)) return undefined;

  return {
    locale: isChosen(variant) ? `${String(locale)}@collation=${String(variant)}` : locale,
    strength: Number.parseInt(String(strength)) || undefined,
    ...Object.fromEntries(settings.filter((key) => isChosen(collation[key])).map((key) => [key, collation[key]])),
  };
};

/** Reads the collation of a collection, an index or a view from what the server says of it. */
export const readCollation = (collation: unknown): Values => {
  if (!isRecord(collation) || typeof collation['locale'] !== 'string') return {};

  const [locale, variant] = collation['locale'].split('@collation=');
  const strength = collationStrengths[Number(collation['strength']) - 1];
  const own = {
    id: getNewGuid(),
    locale,
    ...(variant && { variant }),
    ...(strength && { strength }),
    ...pick(collation, settings),
  };
  return { hasCollation: true, collation: own };
};

const settings = [
  'caseLevel',
  'caseFirst',
  'numericOrdering',
  'alternate',
  'maxVariable',
  'backwards',
  'normalization',
];
