/*
 * Carries a pipeline from old names of collections and fields to today's, stage by stage. A map
 * from each old path to its present one travels along: a stage is rewritten with the map that the
 * stage before it left, and may hand on another. A table picks the handler by the name of the
 * stage, and stages that hold pipelines of their own send those through the same reduction with a
 * scope that fits them. Where a rename can't be settled, UnclearRename is thrown and ends the
 * whole run, so no half-renamed list of stages comes back.
 */
import { mapValues } from '../../../common/records.ts';
import { isRecord, listRows, ownValue, recordOrEmpty, textOf } from '../../../model/objects.ts';
import { renameInExpression, renameInVariables, renameKeys, hasRenamed, type Scope } from './renameInExpression.ts';
import { renameInQuery } from './renameInQuery.ts';
import {
  getBelow,
  renamePath,
  renameWritten,
  join,
  leaveOut,
  noPaths,
  type Paths,
  putAt,
  UnclearRename,
  withKeys,
  withoutLost,
} from './paths.ts';
import { isExclusion, isFlag, isNested, listPaths, type Stage } from './shape.ts';

/** A collection or view that a stage names. */
export interface Source {
  readonly name: string;
  readonly paths: Paths;
}

/**
 * The name given to findSource is the one that the query has, so the old one; the Source that
 * comes back has the name to write.
 */
interface StageScope extends Scope {
  readonly findSource: (name: string) => Source;
}

export interface RenamedStages {
  readonly stages: readonly Stage[];
  /** The fields of the documents that come out. */
  readonly paths: Paths;
}

/** The stages with today's names of collections and fields. */
export const renameInStages = (scope: StageScope, stages: readonly Stage[]): RenamedStages =>
  stages.reduce<RenamedStages>(
    ({ stages: done, paths: before }, stage) => {
      let paths = before;
      const renamed = mapValues(stage, (content, name) => {
        // A stage whose name isn't in the table falls to refuseRenamed, which gives up only if a
        // renamed field is mentioned.
        const result = (ownValue(renameByStage, name) ?? refuseRenamed)({ ...scope, paths }, content);
        // A handler that gives no paths, as for "$match" or "$sort", leaves the fields as they
        // were for the next stage.
        paths = result.paths ?? paths;
        return result.content;
      });
      return { stages: [...done, renamed], paths };
    },
    { stages: [], paths: scope.paths },
  );

/**
 * Absent paths and empty paths differ: absent means that the fields stay the same, while noPaths
 * means that no known field is left and later names stay as typed.
 */
interface RenamedContent {
  readonly content: unknown;
  /** The fields of the documents that come out, where the stage changes them. */
  readonly paths?: Paths | undefined;
}

type RenameContent = (scope: StageScope, content: unknown) => RenamedContent;

/** In a stage that isn't known, nothing tells which texts are names. */
const refuseRenamed: RenameContent = (scope, content) => {
  // The check looks only at the last part of an old path, anywhere in the query. If "address.city"
  // was renamed, a "city" that means something else is enough to give up.
  if (hasRenamed(scope, scope.paths)) throw new UnclearRename();
  return { content, paths: withoutLost(scope.paths) };
};

const leaveAsIs: RenameContent = (_scope, content) => ({ content });

const project: RenameContent = (scope, content) => {
  const entries = recordOrEmpty(content);
  // An exclusion keeps every field that it doesn't list, so its outcome is the incoming map less
  // the listed paths. These are left out by their old names, since those are the keys of the map.
  if (isExclusion(entries)) {
    const { members } = renameMembers({ ...scope, kind: 'exclude', given: noPaths }, entries);
    return { content: members, paths: listPaths(entries).reduce(leaveOut, scope.paths) };
  }
  const { members, given } = renameMembers({ ...scope, kind: 'project', given: noPaths }, entries);
  // MongoDB passes "_id" on unless the projection speaks of it. If it is listed, renameMembers has
  // already dealt with it, also where it is switched off.
  return { content: members, paths: '_id' in entries ? given : include({ ...scope, given }, '_id') };
};

const addFields: RenameContent = (scope, content) => {
  // Starts from all incoming fields, where a projection starts from none, because this stage adds
  // to the document.
  const { members, given } = renameMembers({ ...scope, kind: 'add', given: scope.paths }, recordOrEmpty(content));
  return { content: members, paths: given };
};

interface MemberScope extends StageScope {
  readonly kind: 'project' | 'exclude' | 'add';
  /** The fields of the documents that the stage gives, as far as its members have been read. */
  readonly given: Paths;
  /** The document that the members stand in. */
  readonly above?: string;
}

/**
 * The fields that a projection or "$addFields" lists. A record without operators is a document with fields of its own.
 */
const renameMembers = (scope: MemberScope, entries: Stage): { readonly members: Stage; readonly given: Paths } => {
  const { kind, above } = scope;
  // The present name of the surrounding document with a dot, or nothing at the top. With "address"
  // now "location", it is "location.", and a member whose new path is "location.town" is written
  // inside as "town".
  const holder = above === undefined ? '' : `${renameWritten(scope.paths, above)}.`;
  let { given } = scope;
  const members = withKeys(
    Object.entries(entries).map(([key, value]) => {
      const path = above === undefined ? key : `${above}.${key}`;
      // In "$addFields", a 1 or true is a value to store, not a request to show the field, so
      // flags count only in projections.
      const isTakenOver = kind !== 'add' && isFlag(value);
      const isNew = kind === 'project' && !isTakenOver && !isNested(value);
      const rename = isTakenOver ? renamePath : isNew ? renameAbove : renameWritten;
      const to = rename(scope.paths, path);
      // The new path lies outside the document that the query writes it in. Take { address: {
      // city: 1 } } where "address.city" is now "town" at the top: the member becomes city:
      // "$town", so the result keeps its shape. An exclusion or a written field has no such way
      // out, so it is refused.
      if (!to.startsWith(holder)) {
        if (kind !== 'project' || !isTakenOver) throw new UnclearRename();
        // What has left its document is still shown there.
        given = putAt(given, [path, holder + key], getBelow(scope.paths, path));
        return [key, `$${to}`];
      }
      const name = to.slice(holder.length);

      if (isNested(value)) {
        // The inner call goes on from what is given so far and hands back the longer map, so
        // members before and after the nested document are all kept.
        const inner = renameMembers({ ...scope, given, above: path }, value);
        ({ given } = inner);
        return [name, inner.members];
      }
      if (isTakenOver) {
        // A flag that switches a field off, as in _id: 0, adds nothing to the outcome.
        if (value) given = include({ ...scope, given }, path);
        return [name, value];
      }
      const renamed = renameInExpression(scope, value);
      // The fields inside the computed value are filed under the name from the query. After home:
      // "$address", a later "$home.city" can thus still follow a rename of "address.city".
      given = putAt(given, [path, to], renamed.paths);
      return [name, renamed.value];
    }),
  );
  return { members, given };
};

/** A computed field has the name that the query gives it, also where a field of the collection had the same. */
const renameAbove = (paths: Paths, path: string): string => {
  // Only the part before the last dot is renamed. With "address" now "location", "address.total"
  // becomes "location.total", and a plain "total" stays.
  const end = path.lastIndexOf('.');
  return end < 0 ? path : renameWritten(paths, path.slice(0, end)) + path.slice(end);
};

/** Adds a field that a projection takes over, with all fields in it and the documents around it. */
const include = ({ paths, given }: Pick<MemberScope, 'paths' | 'given'>, path: string): Paths =>
  new Map([
    ...given,
    ...[...paths].filter(([old]) => `${old}.`.startsWith(`${path}.`) || `${path}.`.startsWith(`${old}.`)),
    [path, renamePath(paths, path)],
  ]);

/** The operands are expressions, and the documents that come out have only what those give. */
const group: RenameContent = (scope, content) => {
  // The keys here are names of new fields, so they stay and only the expressions change. The
  // default must be noPaths: without it, the incoming fields would seem to survive the grouping.
  const { value, paths = noPaths } = renameInExpression(scope, content);
  return { content: value, paths };
};

const bucket: RenameContent = (scope, content) => {
  const { groupBy, output } = recordOrEmpty(content);
  const by = renameInExpression(scope, groupBy);
  // Without an "output", none is written either, and "_id" is the only field that is tracked.
  const given = output === undefined ? undefined : renameInExpression(scope, output);
  return {
    content: { ...recordOrEmpty(content), groupBy: by.value, ...(given && { output: given.value }) },
    paths: putAt(given?.paths ?? noPaths, ['_id', '_id'], by.paths),
  };
};

/**
 * For stages that name a new field by a plain text. The content is the fields of the documents in
 * it, and is left out for a plain value such as an index or a distance.
 */
const putNew = (scope: StageScope, name: unknown, content?: Paths) => {
  const path = String(name);
  const to = renameWritten(scope.paths, path);
  return { to, paths: putAt(scope.paths, [path, to], content) };
};

/**
 * Serves "$lookup" and "$graphLookup" alike by working out the operands of both. Two sets of
 * fields are in play: localField, startWith and "let" read the incoming documents, while the
 * foreign and connecting fields, the search filter and the pipeline read those of the source.
 */
const renameInLookup: RenameContent = (scope, content) => {
  const lookup = recordOrEmpty(content);
  const { from, localField, pipeline, startWith, restrictSearchWithMatch } = lookup;
  const depth = textOf(lookup['depthField']);
  const source = renameSource(scope, from);
  const { value: variables, variables: held } = renameInVariables(scope, lookup['let']);
  const inner = { ...scope, paths: source.paths };
  const { stages, paths } = renameInStages({ ...inner, variables: held }, listRows(pipeline));
  // The depth is a new field in each joined document, so it goes into their map under its own name
  // before that map is placed below "as".
  const { to, paths: joined } = putNew(scope, lookup['as'], depth ? putAt(paths, [depth, depth]) : paths);
  const foreign = (name: string) => textOf(lookup[name]) && renamePath(source.paths, String(lookup[name]));

  // Only keys that the stage already has are written, and an undefined value leaves the old one.
  // An operand of the other stage, or an empty pipeline for a missing one, therefore never turns
  // up in the result.
  return {
    content: withValues(lookup, {
      from: source.from,
      localField: textOf(localField) && renamePath(scope.paths, String(localField)),
      foreignField: foreign('foreignField'),
      startWith: renameInExpression(scope, startWith).value,
      connectFromField: foreign('connectFromField'),
      connectToField: foreign('connectToField'),
      restrictSearchWithMatch: renameInQuery(inner, restrictSearchWithMatch),
      let: variables,
      pipeline: stages,
      as: to,
    }),
    paths: joined,
  };
};

/** The record with new values for those keys that it already has. */
const withValues = (record: Stage, values: Stage): Stage =>
  mapValues(record, (value, key) => ownValue(values, key) ?? value);

/** Some servers let a stage name the database, too. */
const renameSource = ({ findSource }: StageScope, from: unknown) => {
  const name = isRecord(from) ? from['coll'] : from;
  // A "$lookup" may have no "from" at all when its pipeline brings its own documents.
  if (typeof name !== 'string') return { from, paths: noPaths };

  const source = findSource(name);
  return { from: isRecord(from) ? { ...from, coll: source.name } : source.name, paths: source.paths };
};

const renameInUnion: RenameContent = (scope, content) => {
  // The stage may be just the name of a collection; coll then falls back to the content itself.
  const { coll = content, pipeline } = recordOrEmpty(content);
  const { from, paths } = renameSource(scope, coll);
  // The pipeline starts from the fields of the other collection and without the variables around
  // it. Documents of both kinds come out, hence the joined paths.
  const inner = renameInStages({ ...scope, paths, variables: new Map() }, listRows(pipeline));
  return {
    content: isRecord(content) ? withValues(content, { coll: from, pipeline: inner.stages }) : from,
    paths: join([scope.paths, inner.paths]),
  };
};

const renameInFacet: RenameContent = (scope, content) => {
  // Each facet starts from the same incoming fields, and none sees what another one does. The
  // result has only the names of the facets as fields.
  const facets = mapValues(recordOrEmpty(content), (stages) => renameInStages(scope, listRows(stages)));
  return {
    content: mapValues(facets, ({ stages }) => stages),
    paths: Object.entries(facets).reduce((all, [name, { paths }]) => putAt(all, [name, name], paths), noPaths),
  };
};

const renameInUnwind: RenameContent = (scope, content) => {
  const { path = content, includeArrayIndex: index } = recordOrEmpty(content);
  // The path has a dollar sign and so is renamed as an expression, unlike the index field below,
  // which is a bare name. Unwinding changes no names, so paths are given only if an index field is
  // added.
  const { value } = renameInExpression(scope, path);
  if (!isRecord(content)) return { content: value };
  if (typeof index !== 'string') return { content: { ...content, path: value } };

  const { to, paths } = putNew(scope, index);
  return { content: { ...content, path: value, includeArrayIndex: to }, paths };
};

const renameInWindow: RenameContent = (scope, content) => {
  const { partitionBy, sortBy, output, ...others } = recordOrEmpty(content);
  // The output adds fields to each document just as "$addFields" does, so that handler also tells
  // what comes out.
  const fields = addFields(scope, output);
  const values = {
    partitionBy: renameInExpression(scope, partitionBy).value,
    sortBy: isRecord(sortBy) ? renameKeys(scope.paths, sortBy) : sortBy,
    output: fields.content,
  };
  return { content: withValues(recordOrEmpty(content), { ...others, ...values }), paths: fields.paths };
};

/**
 * Takes one name or a list of them, without dollar signs. For an absent operand it gives
 * undefined, which withValues passes over.
 */
const renameNames = ({ paths }: Scope, names: unknown): unknown =>
  Array.isArray(names)
    ? names.map((name) => renamePath(paths, String(name)))
    : textOf(names) && renamePath(paths, String(names));

const renameInFill: RenameContent = (scope, content) => {
  const fill = recordOrEmpty(content);
  const { field, partitionByFields, partitionBy, sortBy, output } = fill;
  // Only the "value" of an output is an expression. An entry with a method instead has no such key
  // and stays as it is.
  const filled = withKeys(
    Object.entries(recordOrEmpty(output)).map(([path, how]) => [
      renameWritten(scope.paths, path),
      withValues(recordOrEmpty(how), { value: renameInExpression(scope, recordOrEmpty(how)['value']).value }),
    ]),
  );
  return {
    content: withValues(fill, {
      field: renameNames(scope, field),
      partitionByFields: renameNames(scope, partitionByFields),
      partitionBy: renameInExpression(scope, partitionBy).value,
      sortBy: renameKeys(scope.paths, recordOrEmpty(sortBy)),
      output: filled,
    }),
  };
};

const renameInGeoNear: RenameContent = (scope, content) => {
  const search = recordOrEmpty(content);
  // Both written fields go through this map in turn, so the second is added to the first and
  // neither is lost.
  let { paths } = scope;
  const written = Object.fromEntries(
    ['distanceField', 'includeLocs'].flatMap((key) => {
      if (typeof search[key] !== 'string') return [];
      const field = putNew({ ...scope, paths }, search[key]);
      ({ paths } = field);
      return [[key, field.to]];
    }),
  );
  // The search reads the stored documents, so these use the incoming fields and not the ones just
  // written.
  const read = { key: renameNames(scope, search['key']), query: renameInQuery(scope, search['query']) };
  return { content: withValues(search, { ...written, ...read }), paths };
};

/** Text searches name fields by a "path", at any depth. */
const renameInSearch: RenameContent = (scope, content) => {
  const visit = (value: unknown): unknown => {
    if (Array.isArray(value)) return value.map(visit);
    if (!isRecord(value)) return value;
    return mapValues(value, (member, key) => {
      // A filter is a query with fields as its keys, which the general visit would leave
      // unrenamed. A list of filters isn't a record and is visited item by item.
      if (key === 'filter' && isRecord(member)) return renameInQuery(scope, member);
      if (key === 'sort' && isRecord(member)) return renameKeys(scope.paths, member);
      return key === 'path' && (typeof member === 'string' || Array.isArray(member))
        ? renameNames(scope, member)
        : visit(member);
    });
  };
  return { content: visit(content) };
};

const renameInMerge: RenameContent = (scope, content) => {
  if (!isRecord(content)) return { content: renameSource(scope, content).from };

  const { into, on, whenMatched } = content;
  // "$out" names its collection without a record around it.
  if (into === undefined) return { content: renameSource(scope, content).from };
  const target = renameSource(scope, into);
  // Without a "let", MongoDB gives the incoming document the name "new", so "$$new.city" must find
  // the incoming fields. This default isn't written into the stage.
  const { value, variables } = renameInVariables(scope, content['let'] ?? { new: '$$ROOT' });
  // The pipeline for a match works on the document in the target collection, so its plain fields
  // follow the target's renames.
  const matched = renameInStages({ ...scope, paths: target.paths, variables }, listRows(whenMatched));
  return {
    content: withValues(content, {
      into: target.from,
      on: renameNames(scope, on),
      let: value,
      whenMatched: Array.isArray(whenMatched) ? matched.stages : whenMatched,
    }),
  };
};

const renameInRoot: RenameContent = (scope, root) => {
  // The new root replaces the whole document, so an expression without known fields must end in
  // noPaths rather than pass the old ones on.
  const { value, paths = noPaths } = renameInExpression(scope, root);
  return { content: value, paths };
};

const renameByStage: Readonly<Record<string, RenameContent>> = {
  $addFields: addFields,
  $set: addFields,
  $project: project,
  // The content is one name or a list, and flat() makes both a list. Fields are left out by the
  // names in the query, which are the keys of the map.
  $unset: (scope, content) => ({
    content: renameNames(scope, content),
    paths: [content].flat().map(String).reduce(leaveOut, scope.paths),
  }),
  $match: (scope, content) => ({ content: renameInQuery(scope, content) }),
  $redact: (scope, content) => ({ content: renameInExpression(scope, content).value }),
  $sort: (scope, content) => ({ content: renameKeys(scope.paths, recordOrEmpty(content)) }),
  $limit: leaveAsIs,
  $skip: leaveAsIs,
  $sample: leaveAsIs,
  $group: group,
  $bucket: bucket,
  $bucketAuto: bucket,
  // The only field that comes out is named by the stage itself. Mapping it to itself keeps a later
  // "total" as typed, even if the collection had a renamed field "total".
  $count: (_scope, content) => ({ content, paths: new Map([[String(content), String(content)]]) }),
  $sortByCount: (scope, content) => {
    const { value, paths } = renameInExpression(scope, content);
    // The value that is counted ends up in "_id", so its inner fields are found below that from
    // here on.
    return { content: value, paths: putAt(noPaths, ['_id', '_id'], paths) };
  },
  $replaceRoot: (scope, content) => {
    const root = renameInRoot(scope, recordOrEmpty(content)['newRoot']);
    return { ...root, content: { newRoot: root.content } };
  },
  $replaceWith: renameInRoot,
  $unwind: renameInUnwind,
  $lookup: renameInLookup,
  $graphLookup: renameInLookup,
  $unionWith: renameInUnion,
  $facet: renameInFacet,
  $setWindowFields: renameInWindow,
  $densify: renameInFill,
  $fill: renameInFill,
  $geoNear: renameInGeoNear,
  $search: renameInSearch,
  $searchMeta: renameInSearch,
  $vectorSearch: renameInSearch,
  // These documents are written out in the query, so renames in a collection don't touch them or
  // the stages after them.
  $documents: (_scope, content) => ({ content, paths: noPaths }),
  $merge: renameInMerge,
  $out: renameInMerge,
};
