/*
 * Carries renamed fields through an aggregation pipeline, stage by stage. Each stage is rewritten
 * with the paths, from old names to present ones, of the documents that reach it, and hands on the
 * paths of those that it gives, so the order of stages decides what a name means. A table picks
 * the handler of each operator; one that returns no paths leaves the fields as they came. Joins,
 * unions and merges start a nested run with the paths of the other collection. Where a rename
 * can't be placed for sure, an UnclearRename is thrown rather than a doubtful pipeline returned.
 */
import { mapValues } from '../../../common/records.ts';
import { isRecord, listRows, ownValue, recordOrEmpty, textOf } from '../../../model/objects.ts';
import { followInExpression, followInVariables, followKeys, hasRenamed, type Scope } from './followInExpression.ts';
import { followInQuery } from './followInQuery.ts';
import { follow, join, leaveOut, noPaths, type Paths, putAt, UnclearRename, withKeys } from './paths.ts';
import { isExclusion, isFlag, isNested, listPaths, type Stage } from './shape.ts';

/** A collection or view that a stage names. */
export interface Source {
  /**
   * The name that is written into the stage in place of the one it was found by.
   */
  readonly name: string;
  readonly paths: Paths;
}

interface StageScope extends Scope {
  /**
   * Gets the name as it stands in the pipeline.
   */
  readonly findSource: (name: string) => Source;
}

interface FollowedStages {
  readonly stages: readonly Stage[];
  /** Of the documents that come out. */
  readonly paths: Paths;
}

/** Stages with the names that hold now, each at whatever means it there. */
export const followInStages = (scope: StageScope, stages: readonly Stage[]): FollowedStages =>
  stages.reduce<FollowedStages>(
    ({ stages: done, paths: before }, stage) => {
      // Kept outside the callback because each handler must see the paths that the one before it
      // left. An operator that the table lacks falls to refuseRenamed.
      let paths = before;
      const followed = mapValues(stage, (content, name) => {
        const result = (ownValue(followers, name) ?? refuseRenamed)({ ...scope, paths }, content);
        paths = result.paths ?? paths;
        return result.content;
      });
      return { stages: [...done, followed], paths };
    },
    { stages: [], paths: scope.paths },
  );

interface FollowedContent {
  readonly content: unknown;
  /** Where the stage leaves other fields than it gets. */
  readonly paths?: Paths | undefined;
}

type Follow = (scope: StageScope, content: unknown) => FollowedContent;

/** Who doesn't know a stage doesn't know which of its texts are names. */
const refuseRenamed: Follow = (scope, content) => {
  // Throws just when a renamed field's old name is mentioned in the query; otherwise the stage can
  // stay as it is and the paths hold on.
  if (hasRenamed(scope, scope.paths)) throw new UnclearRename();
  return { content };
};

const keep: Follow = (_scope, content) => ({ content });

const project: Follow = (scope, content) => {
  const entries = recordOrEmpty(content);
  // An exclusion starts from all incoming paths and takes some away, while the other kind starts
  // from none and collects what is named.
  if (isExclusion(entries)) {
    const { members } = followMembers({ ...scope, kind: 'exclude', given: noPaths }, entries);
    return { content: members, paths: listPaths(entries).reduce(leaveOut, scope.paths) };
  }
  const { members, given } = followMembers({ ...scope, kind: 'project', given: noPaths }, entries);
  // The server gives _id unless the projection speaks of it, so { name: 1 } still passes it on.
  // With _id: 0 the key is present and nothing is added.
  return { content: members, paths: '_id' in entries ? given : include({ ...scope, given }, '_id') };
};

const addFields: Follow = (scope, content) => {
  // Begins with the incoming paths, since the fields that the stage doesn't name stay in the
  // document.
  const { members, given } = followMembers({ ...scope, kind: 'add', given: scope.paths }, recordOrEmpty(content));
  return { content: members, paths: given };
};

interface MemberScope extends StageScope {
  readonly kind: 'project' | 'exclude' | 'add';
  /** Of the documents that the stage gives, as far as its members have been read. */
  readonly given: Paths;
  /** The document that the members stand in. */
  readonly above?: string;
}

/** Members that stand for fields. Those of a record without operators are fields of a document. */
const followMembers = (scope: MemberScope, entries: Stage): { readonly members: Stage; readonly given: Paths } => {
  const { kind, above } = scope;
  // Names in a nested record are relative, but renames are known by whole paths. With address.city
  // now location.town, the holder is "location." and the member city is written as "town".
  const holder = above === undefined ? '' : `${follow(scope.paths, above)}.`;
  let { given } = scope;
  const members = withKeys(
    Object.entries(entries).map(([key, value]) => {
      const path = above === undefined ? key : `${above}.${key}`;
      // A flag in a projection refers to an existing field, so it takes the present name. Any
      // other plain value there computes a field, which keeps its own last name.
      const isTakenOver = kind !== 'add' && isFlag(value);
      const isNew = kind === 'project' && !isTakenOver && !isNested(value);
      const to = isNew ? followAbove(scope.paths, path) : follow(scope.paths, path);
      // A field that has moved out of the surrounding document can't be written inside its record.
      if (!to.startsWith(holder)) throw new UnclearRename();
      const name = to.slice(holder.length);

      if (isNested(value)) {
        // The record gets what has been collected so far and returns it with its own members
        // added, so that later siblings lose nothing.
        const inner = followMembers({ ...scope, given, above: path }, value);
        ({ given } = inner);
        return [name, inner.members];
      }
      if (isTakenOver) {
        // A false flag adds no path. For a true one, the documents around the field come along
        // too, as their names are needed to reach it.
        if (value) given = include({ ...scope, given }, path);
        return [name, value];
      }
      const followed = followInExpression(scope, value);
      given = putAt(given, [path, to], followed.paths);
      return [name, followed.value];
    }),
  );
  return { members, given };
};

/** A computed field has the name that the query gives it, also where a field of the collection had the same. */
const followAbove = (paths: Paths, path: string): string => {
  // With address now called location, a computed "address.city" becomes "location.city", whatever
  // city itself is called now. A path without a dot stays as written.
  const end = path.lastIndexOf('.');
  return end < 0 ? path : follow(paths, path.slice(0, end)) + path.slice(end);
};

/** What a projection takes over, with all in it and the documents around it. */
const include = ({ paths, given }: Pick<MemberScope, 'paths' | 'given'>, path: string): Paths =>
  new Map([
    ...given,
    ...[...paths].filter(([old]) => `${old}.`.startsWith(`${path}.`) || `${path}.`.startsWith(`${old}.`)),
    [path, follow(paths, path)],
  ]);

/** Its operands are expressions, and documents come out that have nothing else. */
const group: Follow = (scope, content) => {
  // Falls back to no paths rather than to the incoming ones: after grouping, the old fields are
  // gone.
  const { value, paths = noPaths } = followInExpression(scope, content);
  return { content: value, paths };
};

const bucket: Follow = (scope, content) => {
  // The output is optional, and is added to the content just where the stage had one. The value of
  // groupBy comes out as _id, so a document there keeps its paths below that name.
  const { groupBy, output } = recordOrEmpty(content);
  const by = followInExpression(scope, groupBy);
  const given = output === undefined ? undefined : followInExpression(scope, output);
  return {
    content: { ...recordOrEmpty(content), groupBy: by.value, ...(given && { output: given.value }) },
    paths: putAt(given?.paths ?? noPaths, ['_id', '_id'], by.paths),
  };
};

const putNew = (scope: StageScope, name: unknown, content?: Paths) => {
  const path = String(name);
  // The added field may itself have another name now, so it is looked up like any other before its
  // content is put under it.
  const to = follow(scope.paths, String(name));
  return { to, paths: putAt(scope.paths, [path, to], content) };
};

const followLookup: Follow = (scope, content) => {
  const lookup = recordOrEmpty(content);
  const { from, localField, pipeline, startWith, restrictSearchWithMatch } = lookup;
  // Two kinds of documents meet here. The local field, startWith and the variables are read with
  // the incoming paths; the foreign and connecting fields, the search restriction and the pipeline
  // with those of the source.
  const source = followSource(scope, from);
  const { value: variables, variables: held } = followInVariables(scope, lookup['let']);
  const inner = { ...scope, paths: source.paths };
  // Without stages, the paths of the source come back unchanged and go under the joined field, so
  // later stages can follow names within it.
  const { stages, paths } = followInStages({ ...inner, variables: held }, listRows(pipeline));
  const { to, paths: joined } = putNew(scope, lookup['as'], paths);
  const foreign = (name: string) => textOf(lookup[name]) && follow(source.paths, String(lookup[name]));

  return {
    content: withValues(lookup, {
      from: source.from,
      localField: textOf(localField) && follow(scope.paths, String(localField)),
      foreignField: foreign('foreignField'),
      startWith: followInExpression(scope, startWith).value,
      connectFromField: foreign('connectFromField'),
      connectToField: foreign('connectToField'),
      restrictSearchWithMatch: followInQuery(inner, restrictSearchWithMatch),
      let: variables,
      pipeline: stages,
      as: to,
    }),
    paths: joined,
  };
};

/** The record with other values for some of its keys, as far as it has them. */
const withValues = (record: Stage, values: Stage): Stage =>
  mapValues(record, (value, key) => ownValue(values, key) ?? value);

/** Some servers let a stage name the database, too. */
const followSource = ({ findSource }: StageScope, from: unknown) => {
  // Takes both "orders" and { db, coll: "orders" }, and gives back the same form. Without a name
  // in text there is no source to find, and nothing is known of its fields.
  const name = isRecord(from) ? from['coll'] : from;
  if (typeof name !== 'string') return { from, paths: noPaths };

  const source = findSource(name);
  return { from: isRecord(from) ? { ...from, coll: source.name } : source.name, paths: source.paths };
};

const followUnion: Follow = (scope, content) => {
  // A bare name has no "coll", so the content itself serves as the source.
  const { coll = content, pipeline } = recordOrEmpty(content);
  const { from, paths } = followSource(scope, coll);
  // The variables start empty because this pipeline can't see those around it. Documents of both
  // sides come out, hence the joined paths.
  const inner = followInStages({ ...scope, paths, variables: new Map() }, listRows(pipeline));
  return {
    content: isRecord(content) ? withValues(content, { coll: from, pipeline: inner.stages }) : from,
    paths: join([scope.paths, inner.paths]),
  };
};

const followFacet: Follow = (scope, content) => {
  // Each facet starts from the same incoming documents, not from the result of its neighbour. Its
  // name becomes a field that holds what its stages give.
  const facets = mapValues(recordOrEmpty(content), (stages) => followInStages(scope, listRows(stages)));
  return {
    content: mapValues(facets, ({ stages }) => stages),
    paths: Object.entries(facets).reduce((all, [name, { paths }]) => putAt(all, [name, name], paths), noPaths),
  };
};

const followUnwind: Follow = (scope, content) => {
  const { path = content, includeArrayIndex: index } = recordOrEmpty(content);
  // The path has a dollar sign in front, so it is read as an expression and not as a bare name.
  const { value } = followInExpression(scope, path);
  if (!isRecord(content)) return { content: value };
  if (typeof index !== 'string') return { content: { ...content, path: value } };

  // The index is a new field of the documents, so the paths change here, unlike in the returns
  // above.
  const { to, paths } = putNew(scope, index);
  return { content: { ...content, path: value, includeArrayIndex: to }, paths };
};

const followWindow: Follow = (scope, content) => {
  const { partitionBy, sortBy, output, ...others } = recordOrEmpty(content);
  // The output adds to the documents as $addFields does, while partitions and sorting read the
  // incoming fields.
  const fields = addFields(scope, output);
  const values = {
    partitionBy: followInExpression(scope, partitionBy).value,
    sortBy: isRecord(sortBy) ? followKeys(scope.paths, sortBy) : sortBy,
    output: fields.content,
  };
  return { content: withValues(recordOrEmpty(content), { ...others, ...values }), paths: fields.paths };
};

/**
 * Gives undefined for what is neither a list nor a text, upon which withValues keeps the value
 * that was there.
 */
const followNames = ({ paths }: Scope, names: unknown): unknown =>
  Array.isArray(names)
    ? names.map((name) => follow(paths, String(name)))
    : textOf(names) && follow(paths, String(names));

const followFill: Follow = (scope, content) => {
  const fill = recordOrEmpty(content);
  const { field, partitionByFields, partitionBy, sortBy, output } = fill;
  // The keys are fields, but within each one "value" alone is an expression; { method: 'linear' }
  // passes through.
  const filled = withKeys(
    Object.entries(recordOrEmpty(output)).map(([path, how]) => [
      follow(scope.paths, path),
      withValues(recordOrEmpty(how), { value: followInExpression(scope, recordOrEmpty(how)['value']).value }),
    ]),
  );
  // Keys that the stage lacks are not added, so the empty sortBy computed for a stage without one
  // isn't written. That lets $densify and $fill share this.
  return {
    content: withValues(fill, {
      field: followNames(scope, field),
      partitionByFields: followNames(scope, partitionByFields),
      partitionBy: followInExpression(scope, partitionBy).value,
      sortBy: followKeys(scope.paths, recordOrEmpty(sortBy)),
      output: filled,
    }),
  };
};

const followGeoNear: Follow = (scope, content) => {
  const search = recordOrEmpty(content);
  // Grows with each field that the stage writes, so that the second is placed beside the first.
  // The key and the query still use the incoming paths, as they are read before those fields
  // exist.
  let { paths } = scope;
  const written = Object.fromEntries(
    ['distanceField', 'includeLocs'].flatMap((key) => {
      if (typeof search[key] !== 'string') return [];
      const field = putNew({ ...scope, paths }, search[key]);
      ({ paths } = field);
      return [[key, field.to]];
    }),
  );
  const read = { key: followNames(scope, search['key']), query: followInQuery(scope, search['query']) };
  return { content: withValues(search, { ...written, ...read }), paths };
};

/** Text searches name fields by a "path", at any depth. */
const followSearch: Follow = (scope, content) => {
  // Goes through all records and lists, since operators nest freely. A filter or sort in a record
  // has fields as keys; a "path" has them as values. Other texts, such as the words searched for,
  // stay.
  const visit = (value: unknown): unknown => {
    if (Array.isArray(value)) return value.map(visit);
    if (!isRecord(value)) return value;
    return mapValues(value, (member, key) => {
      if (key === 'filter' && isRecord(member)) return followInQuery(scope, member);
      if (key === 'sort' && isRecord(member)) return followKeys(scope.paths, member);
      return key === 'path' && (typeof member === 'string' || Array.isArray(member))
        ? followNames(scope, member)
        : visit(member);
    });
  };
  return { content: visit(content) };
};

const followMerge: Follow = (scope, content) => {
  // A plain text is the name of the collection, as in { $out: 'orders' }.
  if (!isRecord(content)) return { content: followSource(scope, content).from };

  const { into, on, whenMatched } = content;
  // "$out" names its collection without a record around it.
  if (into === undefined) return { content: followSource(scope, content).from };
  const target = followSource(scope, into);
  // The server defines $$new as the incoming document where "let" is absent, so the stages below
  // may use it. The default serves the lookup of names and isn't written into the stage.
  const { value, variables } = followInVariables(scope, content['let'] ?? { new: '$$ROOT' });
  // These stages run on the documents of the target, and reach the incoming ones through the
  // variables. A word such as 'replace' is no pipeline and stays.
  const matched = followInStages({ ...scope, paths: target.paths, variables }, listRows(whenMatched));
  return {
    content: withValues(content, {
      into: target.from,
      on: followNames(scope, on),
      let: value,
      whenMatched: Array.isArray(whenMatched) ? matched.stages : whenMatched,
    }),
  };
};

const followRoot: Follow = (scope, root) => {
  // The new root replaces the whole document, so no incoming path outlives it unless the
  // expression gives it.
  const { value, paths = noPaths } = followInExpression(scope, root);
  return { content: value, paths };
};

const followers: Readonly<Record<string, Follow>> = {
  $addFields: addFields,
  $set: addFields,
  $project: project,
  // Takes one name or a list. The content gets the present names, while the paths are left out by
  // the old ones, which are their keys.
  $unset: (scope, content) => ({
    content: followNames(scope, content),
    paths: [content].flat().map(String).reduce(leaveOut, scope.paths),
  }),
  $match: (scope, content) => ({ content: followInQuery(scope, content) }),
  // Leaves out the paths of the expression, as it decides what to show and doesn't become the
  // document.
  $redact: (scope, content) => ({ content: followInExpression(scope, content).value }),
  $sort: (scope, content) => ({ content: followKeys(scope.paths, recordOrEmpty(content)) }),
  $limit: keep,
  $skip: keep,
  $sample: keep,
  $group: group,
  $bucket: bucket,
  $bucketAuto: bucket,
  // One field comes out, named by the stage itself, so it maps to its own name and hides any
  // rename of a field called the same.
  $count: (_scope, content) => ({ content, paths: new Map([[String(content), String(content)]]) }),
  $sortByCount: (scope, content) => {
    const { value, paths } = followInExpression(scope, content);
    // The counted value comes out as _id, and the earlier fields are gone.
    return { content: value, paths: putAt(noPaths, ['_id', '_id'], paths) };
  },
  $replaceRoot: (scope, content) => {
    const root = followRoot(scope, recordOrEmpty(content)['newRoot']);
    // Puts the record around newRoot back, which $replaceWith does without.
    return { ...root, content: { newRoot: root.content } };
  },
  $replaceWith: followRoot,
  $unwind: followUnwind,
  $lookup: followLookup,
  $graphLookup: followLookup,
  $unionWith: followUnion,
  $facet: followFacet,
  $setWindowFields: followWindow,
  $densify: followFill,
  $fill: followFill,
  $geoNear: followGeoNear,
  $search: followSearch,
  $searchMeta: followSearch,
  $vectorSearch: followSearch,
  // The documents are written out in the stage, so no rename applies to their fields.
  $documents: (_scope, content) => ({ content, paths: noPaths }),
  $merge: followMerge,
  $out: followMerge,
};
