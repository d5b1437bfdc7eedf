import type * as Db2 from '../../../../build/parsers/db2/Db2Parser.js';
import type * as Oracle from '../../../../build/parsers/oracle/OracleParser.js';

type NodeOf<Parser, Rule extends string> = `${Rule}Context` extends keyof Parser
  ? Parser[`${Rule}Context`] extends new (...settings: never[]) => infer Node
    ? Node
    : never
  : never;

/** The node of a rule that both languages have. Db2 understands most of Oracle's, so one reader can read both. */
export type SharedNode<Rule extends string> = NodeOf<typeof Oracle, Rule> | NodeOf<typeof Db2, Rule>;
