import { readTextLiteral } from './textLiterals.ts';

/**
 * The statements that a block runs on tables, both its own and those that it runs from a text. Migrations use blocks to
 * ask the database whether something is there already; here they are read as if nothing were. A text that is put
 * together at run time can't be read.
 */
export const readBlock = (block: string): string => {
  const body = /^do\b[^$]*(\$\w*\$)([^]*)\1/i.exec(block)?.[2] ?? block;
  if (!beginsBlock.test(block)) return '';
  return splitStatements(body)
    .flatMap((statement) => {
      const [, own = ''] = definition.exec(statement) ?? [];
      const handedOver = /^execute\s+(?:immediate\s+)?([^]*)$/i.exec(own)?.[1];
      const sql = handedOver === undefined ? own : readTextLiteral(handedOver.trim());
      if (sql && beginsBlock.test(sql)) return readBlock(sql);
      return sql && definition.test(sql) ? `${sql.trimEnd().replace(/;$/, '')}\n;` : [];
    })
    .join('\n');
};

/** Semicolons in texts, names and comments don't end a statement. */
const splitStatements = (body: string): readonly string[] => {
  const statements = [''];
  for (const [part] of body.matchAll(/'[^']*'|"[^"]*"|--.*|\/\*[^]*?\*\/|;|[^;'"/-]+|[^]/g)) {
    if (part === ';') statements.push('');
    else if (!/^(?:--|\/\*)/.test(part)) statements.push((statements.pop() ?? '') + part);
  }
  return statements;
};

const beginsBlock = /^(?:do|begin|declare)\b/i;

const definition = /(?:^|\b(?:begin|then|else|loop)\s)\s*((?:create|alter|drop|comment\s+on|execute)\s[^]*)$/i;
