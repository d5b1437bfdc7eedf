import { distance } from 'fastest-levenshtein';
import { memoize, memoizeFew } from '../../common/memoize.ts';
import { checkDependency } from '../../config/descriptors/checkDependency.ts';
import { listOptionValues } from '../../config/descriptors/search.ts';
import type { TargetConfigs } from '../../config/target.ts';
import { ownValue } from '../../model/objects.ts';
import { isTechnicalType } from '../../modelling/fieldTypes/fieldTypes.ts';
import { isJsonType } from '../../modelling/fieldTypes/jsonTypes.ts';
import { getModes } from '../../modelling/typeMapping/findType.ts';
import type { KindType } from '../drafts/typeOfKind.ts';
import { describeSqlType } from '../sql/sqlTypes.ts';
import { findColumnType, isOffered } from '../sql/toModel/columnTypes.ts';
import { sqlNames } from './sqlNames.ts';

/**
 * Finds the target's type for the name in a diagram: "int", "varchar". Since people misspell, an unknown name stands
 * for one that is nearly the same. Nothing if there is no similar name.
 */
export const findNamedType = (target: TargetConfigs, written: string): KindType | undefined =>
  getNames(target)(written.toLowerCase());

/** Cached, since a diagram has many fields and few types. */
const getNames = memoize((target: TargetConfigs) => memoizeFew((name: string) => findByName(target, name)));

const findByName = (target: TargetConfigs, name: string): KindType | undefined => {
  const groups = listTypeNames(target);
  const exact = groups.flat().find((each) => each.name.toLowerCase() === name);
  const meant = findByMeaning(target, name);
  // The name of a type doesn't tell its mode: "numeric" may be whole numbers.
  if (exact && (exact.type !== meant?.type || exact.values)) return exact;

  return meant ?? groups.map((group) => getClosest(group, name)).find(Boolean);
};

interface TypeName extends KindType {
  readonly name: string;
}

/**
 * All names of a target's types, in groups of which each gives its closest name: the synonyms of one mode, the modes of
 * one type, the types themselves.
 */
const listTypeNames = memoize((target: TargetConfigs): readonly (readonly TypeName[])[] => {
  const { structure, options } = target.fieldConfiguration;
  const types = Object.keys(options).filter(
    (type) => isOffered(target, type) && !isTechnicalType(type) && !isJsonType(target, type) && !type.startsWith('___'),
  );
  const synonyms = types.flatMap((type) =>
    getModes(target, type).map((mode) =>
      (structure[type] ?? [])
        .filter(({ fieldKeyword }) => fieldKeyword === 'synonym')
        .filter(({ dependency }) => !dependency || checkDependency({ condition: dependency, item: { mode } }))
        .flatMap(listOptionValues)
        .map((name) => ({ name, type, values: { mode, synonym: name } })),
    ),
  );
  const modes = types.map((type) => getModes(target, type).map((mode) => ({ name: mode, type, values: { mode } })));

  return [...synonyms, ...modes, types.map((type) => ({ name: type, type }))];
});

/** Databases and programming languages have other names for the target's types. */
const findByMeaning = (target: TargetConfigs, written: string): KindType | undefined => {
  const type = ownValue(programNames, written) ?? ownValue(sqlNames, written) ?? written;

  return describeSqlType(type) && findColumnType(target, { name: '', type });
};

const programNames: Readonly<Record<string, string>> = {
  short: 'smallint',
  long: 'bigint',
  int16: 'smallint',
  int32: 'int',
  int64: 'bigint',
  bigdecimal: 'decimal',
  bytes: 'varbinary',
  guid: 'uuid',
  localdate: 'date',
  localtime: 'time',
  localdatetime: 'timestamp',
  offsetdatetime: 'timestamptz',
  zoneddatetime: 'timestamptz',
  instant: 'timestamptz',
  // This would be close to "int" otherwise.
  inet: 'varchar',
};

/** In a short name, two different letters make another word. */
const getClosest = (names: readonly TypeName[], wanted: string): TypeName | undefined => {
  const [closest] = names
    .map((each) => ({ each, edits: distance(each.name.toLowerCase(), wanted) }))
    .toSorted((left, right) => left.edits - right.edits);
  const mostEdits = wanted.length < 5 ? 1 : 2;

  return closest && closest.edits <= mostEdits && Math.abs(closest.each.name.length - wanted.length) <= 1
    ? closest.each
    : undefined;
};
