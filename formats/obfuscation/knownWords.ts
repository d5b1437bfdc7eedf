import { memoize } from '../../common/memoize.ts';
import { builtInTargets } from '../../config/builtInTargets.ts';
import { isCode, listAllProperties } from '../../config/levels/textProperties.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { isRecord } from '../../model/objects.ts';
import { allSystemKeys } from '../../modelling/pane/systemKeys.ts';
import { applicationWords } from './keywords.ts';

/** All keys and texts of the application and its targets, since a model may contain definitions of another target. */
export const getKnownWords = memoize((target: TargetConfigs): ReadonlySet<string> => {
  const known = new Set([...applicationWords, ...allSystemKeys]);
  walkRecords([target, ...builtInTargets], (record) => {
    for (const word of Object.entries(record).flat(2)) if (typeof word === 'string') known.add(word);
  });
  return known;
});

/** The options that the target offers for each keyword. */
export const getChoices = memoize((target: TargetConfigs): ReadonlyMap<string, ReadonlySet<unknown>> => {
  const choices = new Map<string, Set<unknown>>();
  walkRecords(target, ({ fieldKeyword, options, dependencyOptions }) => {
    if (typeof fieldKeyword !== 'string') return;
    const known = choices.get(fieldKeyword) ?? new Set();
    const offered = [options, ...Object.values(isRecord(dependencyOptions) ? dependencyOptions : {})].flat();
    for (const option of offered) known.add(isRecord(option) ? option['value'] : option);
    choices.set(fieldKeyword, known);
  });
  return choices;
});

/** The keywords under which the target has queries, expressions and other texts that a machine reads. */
export const getCodeKeywords = memoize(
  (target: TargetConfigs): ReadonlySet<string> =>
    new Set(listAllProperties(target).flatMap((each) => (isCode(each) ? (each.fieldKeyword ?? []) : []))),
);

export const walkRecords = (value: unknown, visit: (record: Readonly<Record<string, unknown>>) => void): void => {
  if (typeof value !== 'object' || value === null) return;
  if (isRecord(value)) visit(value);
  for (const each of Object.values(value)) walkRecords(each, visit);
};
