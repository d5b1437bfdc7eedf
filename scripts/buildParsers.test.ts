/*
 * Builds small grammars in temporary projects and checks that a good one gives a parser that can
 * be loaded and that faulty ones reject with a telling message. Each test gets a project of its
 * own, so stamps and results of one build can't affect another or the real project.
 */
import { cpSync, mkdirSync, mkdtempSync, symlinkSync, writeFileSync } from 'node:fs';
import { tmpdir } from 'node:os';
import { join } from 'node:path';
import { expect, test } from 'vitest';

const lexer = 'lexer grammar WordsLexer;\nWORD : [a-z]+ ;\nSPACE : [ ]+ -> skip ;\n';
const parser = (rules: string) => `parser grammar WordsParser;\noptions { tokenVocab = WordsLexer; }\n${rules}`;

/** A project of its own, with one language. */
const createProject = (rules: string) => {
  const root = mkdtempSync(join(tmpdir(), 'quorvelan-grammar-'));
  for (const folder of ['scripts', 'main/files']) {
    // The scripts find the project's root from their own location, so only copies of them build in
    // here. They import a helper from main/files.
    cpSync(join(import.meta.dirname, '..', folder), join(root, folder), { recursive: true });
  }
  // A junction lets Windows link the folder without special rights; other systems ignore this
  // word.
  symlinkSync(join(import.meta.dirname, '../node_modules'), join(root, 'node_modules'), 'junction');
  // Makes Node.js load the generated .js files as ES modules.
  writeFileSync(join(root, 'package.json'), '{ "type": "module" }');
  mkdirSync(join(root, 'grammars/words'), { recursive: true });
  writeFileSync(join(root, 'grammars/words/WordsLexer.g4'), lexer);
  writeFileSync(join(root, 'grammars/words/WordsParser.g4'), parser(rules));
  return {
    build: async () => {
      const script = join(root, 'scripts/buildParsers.ts');
      // Imports the copy by its path; the type comes from the original beside this test.
      await ((await import(script)) as typeof import('./buildParsers.ts')).buildParsers();
    },
    load: async (file: string) => (await import(join(root, 'build/parsers/words', file))) as Record<string, unknown>,
  };
};

test('a grammar that is put into its folder becomes a parser', async () => {
  const { build, load } = createProject('text : WORD+ EOF ;\n');
  await build();
  expect(await load('WordsParser.js')).toHaveProperty('WordsParser');
});

// The first grammar lacks its semicolon, which the generator reports. The second is refused before
// the generator runs, by the check for duplicate rules.
test.each([
  ['a grammar with a mistake', 'text : WORD+ EOF\n', /WordsParser\.g4 can't be built:\n.*error/],
  ['a rule that is written twice', 'text : WORD ;\ntext : WORD WORD ;\n', /text/],
])('%s fails the build', async (_, rules, reason) => {
  await expect(createProject(rules).build()).rejects.toThrow(reason);
});
