import type { Model } from '../../../model/model.ts';
import { isBlank, ownValue } from '../../../model/objects.ts';
import { collectIds, replaceIdsByMap } from '../../../model/replaceIds.ts';
import {
  digestPlace,
  digestStatement,
  findEntry,
  getPlaceOfEntry,
  getSourceNotes,
  joinDigests,
  placeOfField,
  placeOfNote,
  splitDigest,
  toldToPolyglot,
  withoutPlacesOf,
  withSourceDigests,
} from '../../../model/sourceDigest.ts';
import { findDerivedObjects } from '../links.ts';
import type { Source } from '../source.ts';
import { findDefinition } from './places.ts';

const folder = placeOfNote('folder');

/** The source with names for its files that the model has for none in another folder: many are called `schema.sql`. */
export const nameFilesApart = (model: Model, source: Source): Source => {
  const [known, there] = [model, source.model].map((each) => getSourceNotes(each, each.id));
  const names = Object.entries(there ?? {}).map(([name, text]) => {
    const isOther = (own: string): boolean => {
      const [noted, read] = [known?.[own], text].map((each) => findEntry(each ?? '', folder));
      return Boolean(noted && read) && noted !== read;
    };
    let own = name;
    for (let number = 2; isOther(own); number += 1) own = `${name}${number}`;
    return [name, own] as const;
  });
  if (names.every(([name, own]) => name === own)) return source;
  const digests = replaceIdsByMap(Object.fromEntries(names), source.model.quorvelanMeta?.sourceDigests);
  return { ...source, model: withSourceDigests(source.model, digests) };
};

/**
 * A derived model may read the files of its polyglot model itself. So it knows what these have said of its objects, by
 * which it finds what people have renamed, moved or deleted in either model. Once it has read one, it only needs to know
 * where that has the fields which the polyglot model has got since.
 */
export const takeOverNotes = (model: Model, source: Source): Model => {
  const derivedObjects = findDerivedObjects(model);
  const digests = { ...model.quorvelanMeta?.sourceDigests };
  for (const id of Object.keys(source.model.quorvelanMeta?.sourceDigests ?? {})) {
    const [object] = derivedObjects.get(id) ?? [];
    if (!object) continue;
    const own = getSourceNotes(model, object.id);
    const notes = Object.entries(getSourceNotes(source.model, id)).map(([name, text]) => {
      const known = ownValue(own, name) ?? '';
      const added = withoutPlacesOf(text, known);
      const isRead = known && !findEntry(known, toldToPolyglot.place);
      if (!isRead) return [name, joinDigests(known, added + digestStatement(toldToPolyglot))];
      const fields = new Set([...collectIds(findDefinition(model, id))].map((each) => digestPlace(placeOfField(each))));
      const ofFields = splitDigest(added).filter((entry) => fields.has(getPlaceOfEntry(entry)));
      return [name, joinDigests(known, ofFields.join(''))];
    });
    digests[object.id] = { ...own, ...Object.fromEntries(notes) };
  }
  const folders = Object.entries(getSourceNotes(source.model, source.model.id)).flatMap(([name, text]) => {
    const entry = findEntry(text, folder);
    return entry ? [[name, entry] as const] : [];
  });
  if (folders.length > 0) digests[model.id] = { ...Object.fromEntries(folders), ...getSourceNotes(model, model.id) };
  return isBlank(digests) ? model : withSourceDigests(model, digests);
};
