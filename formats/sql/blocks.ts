import { readTextLiteral } from './textLiterals.ts';

/**
 * The statements that a block runs on tables, its own ones and those that it hands over as a text. Migrations ask the
 * database in blocks whether something is there already, as if nothing were. A text that is put together is unknown.
 */
export const readBlock = (block: string): string => {
  const body = /^do\b[^$]*(\$\w*\$)([^]*)\1/i.exec(block)?.[2] ?? block;
  if (!/^(?:do|begin|declare)\b/i.test(block)) return '';
  return splitStatements(body)
    .flatMap((statement) => {
      const [, own = ''] = definition.exec(statement) ?? [];
      const handedOver = /^execute\s+(?:immediate\s+)?([^]*)$/i.exec(own)?.[1];
      const sql = handedOver === undefined ? own : readTextLiteral(handedOver.trim());
      return sql && definition.test(sql) ? `${sql.trimEnd().replace(/;$/, '')}\n;` : [];
    })
    .join('\n');
};

/** Semicolons in texts, names and comments end none. */
const splitStatements = (body: string): readonly string[] => {
  const statements = [''];
  for (const [part] of body.matchAll(/'[^']*'|"[^"]*"|--.*|\/\*[^]*?\*\/|;|[^;'"/-]+|[^]/g)) {
    if (part === ';') statements.push('');
    else if (!/^(?:--|\/\*)/.test(part)) statements.push((statements.pop() ?? '') + part);
  }
  return statements;
};

const definition = /(?:^|\b(?:begin|then|else|loop)\s)\s*((?:create|alter|drop|comment\s+on|execute)\s[^]*)$/i;
