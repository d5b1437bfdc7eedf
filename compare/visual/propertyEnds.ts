import { isBlank } from '../../model/objects.ts';
import type { PropertyDifference } from './comparison.ts';

/** What differs in the end: the properties of rows and blocks, in place of those. */
export const listEndDifferences = (difference: PropertyDifference): readonly PropertyDifference[] =>
  difference.parts?.length ? difference.parts.flatMap(listEndDifferences) : [difference];

/** The keys of these. */
export const listEnds = (difference: PropertyDifference): readonly string[] =>
  listEndDifferences(difference).map(({ key }) => key);

/**
 * Whether only one side says anything there, so that the merged model has that while nobody decides. A box without a
 * tick says no.
 */
export const isSaidByOne = ({ oldValue, currentValue, startsAs }: PropertyDifference): boolean =>
  typeof (oldValue ?? currentValue) !== 'boolean' &&
  isBlank(oldValue) !== isBlank(currentValue) &&
  startsAs === (isBlank(oldValue) ? 'right' : 'left');
