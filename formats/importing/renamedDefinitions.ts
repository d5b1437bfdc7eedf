import type { Definition, Field } from '../../model/field.ts';
import type { Model } from '../../model/model.ts';
import { type NotedSource, readNotes } from '../reading/objectNotes.ts';
import { getFieldKey } from './findPartners.ts';
import { listNames, withNamesOf } from './namesOfModel.ts';
import { describeName, joinPlace } from './statements.ts';

/**
 * The definitions of a file with the names that the model has for them, where their source has called them otherwise
 * before. Without that, some fields would refer to the old one with all that people have written there, and others to a
 * second one.
 */
export const nameRenamedDefinitions = (
  model: Model,
  existing: readonly Field[],
  { read, ...source }: NotedSource & { readonly read: readonly Definition[] },
): readonly Definition[] => {
  const names = new Set(existing.flatMap(listNames));
  const isNew = (type: Definition): boolean => !listNames(type).some((name) => names.has(name));
  if (!read.some(isNew)) return read;

  const namesNow = new Set(read.flatMap(listNames));
  const noted = existing.map((own) => ({ own, said: readNotes(model, own.id, source).own }));
  const added = read.filter((type) => isNew(type) && !noted.some(({ said }) => said.hasSaid(describeName(type))));
  const lost = noted.filter(
    ({ own, said }) =>
      !said.isEmpty &&
      !listNames(own).some((name) => namesNow.has(name)) &&
      !read.some((type) => said.hasSaid(describeName(type))),
  );
  const isSame = (type: Definition, { own, said }: (typeof lost)[number]): boolean => {
    const fields = type.properties ?? [];
    const places = fields.map((field) => `/${getFieldKey(field, 'technical').toLowerCase()}`);
    const known = places.filter((place) => said.has(joinPlace(place, 'type'))).length;
    return known > 1 && known * 2 > Math.max(fields.length, own.properties?.length ?? 0);
  };
  return read.map((type) => {
    const [former, ...others] = added.includes(type) ? lost.filter((each) => isSame(type, each)) : [];
    const isOnly = former && others.length === 0 && added.filter((each) => isSame(each, former)).length === 1;
    return isOnly ? withNamesOf(former.own, type) : type;
  });
};
