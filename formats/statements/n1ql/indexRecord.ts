/*
 * Turns the parse trees of N1QL's index statements into plain records, and a DROP into just the
 * names that identify an index. Expressions are copied as they were written, while simple names
 * lose their quotes. Optional members are left out when the statement lacks them, so a created
 * index and a dropped one can be compared member by member.
 */
import type {
  Create_indexContext,
  Create_primary_indexContext,
  Drop_indexContext,
  ExprContext,
  Index_partitionContext,
  Index_termContext,
  Index_withContext,
  Named_keyspace_refContext,
} from '../../../build/parsers/n1ql/N1qlParser.js';
import { sourceOf } from '../parsing.ts';

interface IndexKey {
  readonly name: string;
  /** Whether the name is an expression, and neither a field nor a path. */
  readonly isExpression?: boolean;
  readonly type: 'ascending' | 'descending';
  /** Whether the index also contains documents without the field. */
  readonly includesMissing?: boolean;
}

/** An entry of a bucket's `indexes`, with its bucket. */
export interface IndexRecord {
  readonly bucketName: string;
  /** The collection with its scope. Nothing for the default one of each bucket. */
  readonly collectionName?: string;
  readonly indxName: string;
  /**
   * True for each index read here, even one with `defer_build`.
   */
  readonly isActivated: boolean;
  /**
   * Decides which member holds the keys: `indxKey` for Secondary, `arrayExpr` for Array,
   * `metadataExpr` for Metadata, and none for Primary.
   */
  readonly indxType: 'Primary' | 'Secondary' | 'Array' | 'Metadata';
  readonly indxKey?: readonly IndexKey[];
  readonly arrayExpr?: string;
  readonly metadataExpr?: string;
  /**
   * `Keys` comes with `partitionByHashKeys`, `Expression` with `partitionByHashExpr`.
   */
  readonly partitionByHash?: 'Keys' | 'Expression';
  readonly partitionByHashKeys?: readonly { readonly name: string }[];
  readonly partitionByHashExpr?: string;
  readonly whereClause?: string;
  readonly usingGSI?: boolean;
  readonly withOptions?: IndexOptions;
}

interface IndexOptions {
  readonly defer_build?: boolean;
  readonly num_replica?: number;
  readonly num_partition?: number;
  readonly nodes?: readonly { readonly nodeName: string }[];
}

export const secondaryIndexRecord = (statement: Create_indexContext): IndexRecord => {
  const filter = statement.index_where();
  return {
    ...commonMembers(statement),
    indxName: unquoted(sourceOf(statement.index_name())),
    ...keyMembers(statement),
    ...(filter && { whereClause: sourceOf(filter.index_expr()) }),
  };
};

export const primaryIndexRecord = (statement: Create_primary_indexContext): IndexRecord => {
  const name = statement.index_name();
  return {
    ...commonMembers(statement),
    indxName: name ? unquoted(sourceOf(name)) : ownPrimaryName,
    indxType: 'Primary',
  };
};

/**
 * The keyspace may be in either of two nodes. `?? undefined` matters: a null would not trigger the
 * default parameter of `readKeyspace`, and the bucket would be looked up in the wrong way.
 */
export const readDroppedIndex = (
  statement: Drop_indexContext,
): Pick<IndexRecord, 'bucketName' | 'collectionName' | 'indxName'> => {
  const name = statement.index_name();
  return {
    ...readKeyspace(statement.named_keyspace_ref(), statement.simple_named_keyspace_ref() ?? undefined),
    indxName: name ? unquoted(sourceOf(name)) : ownPrimaryName,
  };
};

/** The server's own name for a primary index. */
const ownPrimaryName = '#primary';

const commonMembers = (statement: Create_indexContext | Create_primary_indexContext) => {
  const partition = statement.index_partition();
  const options = statement.index_with();
  return {
    ...readKeyspace(statement.named_keyspace_ref()),
    isActivated: true,
    ...(partition && partitionMembers(partition)),
    ...(statement.index_using()?.GSI() && { usingGSI: true }),
    ...(options && { withOptions: readOptions(options) }),
  };
};

const readKeyspace = (
  keyspace: Named_keyspace_refContext | null,
  simple = keyspace?.simple_named_keyspace_ref(),
): Pick<IndexRecord, 'bucketName' | 'collectionName'> => {
  const named = simple ?? keyspace;
  // Missing parts drop out, so the first one present is the bucket: `travel`.`inventory`.`hotel`
  // gives the bucket "travel" and the collection "inventory.hotel".
  const parts = [named?.bucket_name(), named?.scope_name(), named?.keyspace_name()];
  const [bucketName = '', ...collection] = parts.flatMap((part) => (part ? unquoted(sourceOf(part)) : []));
  // A collection made up of `_default` alone is omitted, so that an index is found again whether
  // or not a statement spells the default out. In `_default.x`, both parts stay.
  return {
    bucketName,
    ...(collection.some((name) => name !== '_default') && { collectionName: collection.join('.') }),
  };
};

const keyMembers = (statement: Create_indexContext) => {
  const terms = statement.index_terms();
  const keys = terms.index_term();
  // The order of keys and their directions matter, so a list that includes an array stays one text.
  if (keys.some(isArrayKey)) return { indxType: 'Array', arrayExpr: sourceOf(terms) } as const;
  // All keys have to be metadata here, whereas a single array key is enough above. A mix of
  // metadata and fields becomes Secondary.
  if (keys.every(isMetadataKey)) return { indxType: 'Metadata', metadataExpr: sourceOf(terms) } as const;
  return { indxType: 'Secondary', indxKey: keys.map(readKey) } as const;
};

/** The server writes `((distinct (array …)))`. */
const isArrayKey = (key: Index_termContext): boolean => {
  const term = key.index_term_expr();
  if (term.all() || term.DISTINCT()) return true;
  // ALL or DISTINCT may also be wrapped in parentheses. The loop goes one pair deeper while the
  // pair holds an ordinary expression, and the innermost pair then shows whether it holds an array
  // instead.
  let inner = term.index_expr().expr().c_expr()?.paren_expr();
  while (inner?.expr()) inner = inner.expr()?.c_expr()?.paren_expr();
  return Boolean(inner?.all_expr());
};

/**
 * Judged by the text, past any opening parentheses: "(meta().`id`)" matches, but a field called
 * `metadata` doesn't, since a parenthesis has to follow the word.
 */
const isMetadataKey = (key: Index_termContext) => /^[(\s]*meta\s*\(/i.test(sourceOf(key));

/**
 * Attributes are searched in any order, as in `x INCLUDE MISSING DESC`, and a key without DESC is
 * ascending. A string literal counts as a name, not as an expression.
 */
const readKey = (key: Index_termContext): IndexKey => {
  const expression = key.index_term_expr().index_expr().expr();
  return {
    name: nameOf(expression),
    ...(!isField(expression) && !expression.c_expr()?.literal()?.STR() && { isExpression: true }),
    type: key.ikattr().some((attribute) => attribute.DESC()) ? 'descending' : 'ascending',
    ...(key.ikattr().some((attribute) => attribute.MISSING()) && { includesMissing: true }),
  };
};

/** The name without quotes or parentheses around the whole: `(a) || (b)` has none. */
const nameOf = (expression: ExprContext): string => {
  const text = sourceOf(expression);
  const operand = expression.c_expr();
  const inner = operand?.paren_expr()?.expr();
  // A field is unwrapped until no parentheses are left: "(`geo`.`lat`)" gives "`geo`.`lat`".
  // Another expression loses just its outer pair.
  if (inner) return isField(inner) ? nameOf(inner) : sourceOf(inner);
  // Cuts off one character at each end, so single and double quotes both work, as the keys in a
  // WITH clause need.
  if (operand?.literal()?.STR()) return text.slice(1, -1);
  // Without its quotes, `a.b` would be the path to b.
  return operand?.IDENT() && !/[.`(]/.test(unquoted(text)) ? unquoted(text) : text;
};

const partitionMembers = (partition: Index_partitionContext) => {
  // One expression among the fields is enough to keep the whole list as text.
  const expressions = partition.exprs().expr();
  return expressions.every(isField)
    ? ({ partitionByHash: 'Keys', partitionByHashKeys: expressions.map((field) => ({ name: nameOf(field) })) } as const)
    : ({ partitionByHash: 'Expression', partitionByHashExpr: sourceOf(partition.exprs()) } as const);
};

/** Whether it is a name, or a path of names. */
const isField = (expression: ExprContext): boolean => {
  // A path is checked from its last step back to its first name: for "`b`.`c`", the step has to be
  // an identifier, and then `b` is checked in turn. A step without an identifier makes the whole
  // an expression.
  const step = expression.nested_access();
  const parent = expression.expr(0);
  if (step && parent) return Boolean(step.IDENT()) && isField(parent);
  const operand = expression.c_expr();
  const inner = operand?.paren_expr()?.expr();
  return inner ? isField(inner) : Boolean(operand?.IDENT());
};

const readOptions = (clause: Index_withContext): IndexOptions => {
  // Anything but an object yields no members, and so empty options.
  const members = clause.expr().c_expr()?.construction_expr()?.object()?.member() ?? [];
  // `nameOf` strips the quotes, so `"nodes"` and `'nodes'` are the same key. If a key is repeated,
  // its last value counts.
  const values = new Map(members.map((member) => [nameOf(member.expr(0) as ExprContext), member.expr(1)]));
  // The names have to stay in the order of the variables on the left.
  const [build, replicas, partitions, nodes] = ['defer_build', 'num_replica', 'num_partition', 'nodes'].map((name) =>
    values.get(name),
  );
  // A single node may be given without a list.
  const nodeNames = nodes?.c_expr()?.construction_expr()?.array()?.exprs()?.expr() ?? (nodes ? [nodes] : []);
  // Only options that were given appear. For `defer_build`, any text other than `true`, in
  // whatever case, means false.
  return {
    ...(build && { defer_build: /^true$/i.test(sourceOf(build)) }),
    ...(replicas && { num_replica: Number(sourceOf(replicas)) }),
    ...(partitions && { num_partition: Number(sourceOf(partitions)) }),
    ...(nodes && { nodes: nodeNames.map((node) => ({ nodeName: nameOf(node) })) }),
  };
};

/**
 * Doubled backticks inside a quoted name become single ones. A name without quotes stays as it is.
 */
const unquoted = (name: string) => (name.startsWith('`') ? name.slice(1, -1).replaceAll('``', '`') : name);
