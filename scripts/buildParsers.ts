import { execFile } from 'node:child_process';
import {
  copyFileSync,
  globSync,
  mkdirSync,
  mkdtempSync,
  readFileSync,
  readdirSync,
  renameSync,
  rmSync,
  writeFileSync,
} from 'node:fs';
import { basename, dirname, join } from 'node:path';
import { promisify } from 'node:util';
import { retryWhileInUseSync } from '../main/files/retryWhileInUse.ts';
import { projectRoot, whenChanged } from './freshness.ts';

const run = promisify(execFile);
/** Runs a tool by its JavaScript file, since the scripts that npm creates in `.bin` don't run on every system. */
const runTool = (file: string, words: readonly string[], cwd?: string) =>
  run(process.execPath, [join(projectRoot, 'node_modules', file), ...words], { cwd });

/**
 * Each folder of grammars/ holds one language: a lexer and a parser grammar, and a .ts file for each base class
 * that these name. Parts of a long grammar stand in its rules/ and are imported by it; a dialect may import those of
 * another one too. Its parser comes out in build/parsers/<folder>/ as JavaScript with types.
 */
export const buildParsers = async (): Promise<void> => {
  const languages = readdirSync(join(projectRoot, 'grammars'), { withFileTypes: true })
    .filter((entry) => entry.isDirectory())
    .map(({ name }) => name);
  await Promise.all(languages.map(buildParser));
};

const buildParser = (language: string): Promise<void> =>
  whenChanged(
    {
      stamp: `build/parsers/${language}/.stamp`,
      sources: [
        `grammars/${language}/**/*.g4`,
        `grammars/${language}/*.ts`,
        ...findImportedRules(language),
        'scripts/buildParsers.ts',
        'package-lock.json',
      ],
    },
    async () => {
      console.log(`Building the parser of ${language}…`);
      const source = join(projectRoot, 'grammars', language);
      checkForDuplicateRules(source);
      mkdirSync(join(projectRoot, 'build'), { recursive: true });
      const workshop = mkdtempSync(join(projectRoot, 'build', `${language}-`));
      const generated = join(workshop, 'generated');
      const compiled = join(workshop, 'compiled');
      mkdirSync(generated);
      try {
        // The generator looks for imported grammars in the same folder as for tokens.
        for (const file of findImportedRules(language)) {
          copyFileSync(join(projectRoot, file), join(generated, basename(file)));
        }
        await generate({ source, generated });
        for (const file of globSync('*.ts', { cwd: source, exclude: ['*.test.ts'] })) {
          copyFileSync(join(source, file), join(generated, file));
        }
        await compile({ generated, compiled });
        // The parser is replaced in one step, so that a running application never loads an incomplete one.
        const parser = join(projectRoot, 'build/parsers', language);
        mkdirSync(dirname(parser), { recursive: true });
        rmSync(parser, { recursive: true, force: true, maxRetries: 5 });
        retryWhileInUseSync(() => renameSync(compiled, parser));
      } finally {
        rmSync(workshop, { recursive: true, force: true, maxRetries: 5 });
      }
    },
  );

const findImportedRules = (language: string): readonly string[] => {
  const grammars = globSync(`grammars/${language}/*.g4`, { cwd: projectRoot });
  const names = grammars.flatMap((file) => {
    const [, imported = ''] = /^import\s([^;]+);/m.exec(readFileSync(join(projectRoot, file), 'utf8')) ?? [];
    return imported.split(',').map((name) => `${name.trim()}.g4`);
  });
  return globSync('grammars/*/rules/*.g4', { cwd: projectRoot }).filter((file) => names.includes(basename(file)));
};

/**
 * If two rules have the same name, the generator silently ignores the second one. This is only intended when a dialect
 * replaces an imported rule, so all other cases are refused.
 */
const checkForDuplicateRules = (source: string): void => {
  for (const kind of ['Lexer', 'Parser']) {
    const fileOfRule = new Map<string, string>();
    for (const file of globSync(['*.g4', 'rules/*.g4'], { cwd: source })) {
      if (file.endsWith('Lexer.g4') !== (kind === 'Lexer')) continue;
      const text = readFileSync(join(source, file), 'utf8').replaceAll(/\/\*[^]*?\*\/|\/\/.*/g, '');
      for (const [, rule = ''] of text.matchAll(/^(?:fragment\s+)?(\w+)\s*:/gm)) {
        const other = fileOfRule.get(rule);
        if (other) throw new Error(`${basename(source)}: the rule ${rule} is written in ${other} and again in ${file}`);
        fileOfRule.set(rule, file);
      }
    }
  }
};

const generate = async ({ source, generated }: { readonly source: string; readonly generated: string }) => {
  const files = globSync('*.g4', { cwd: source });
  const lexersFirst = files.toSorted((a, b) => Number(b.endsWith('Lexer.g4')) - Number(a.endsWith('Lexer.g4')));
  for (const file of lexersFirst) {
    const options = ['-Dlanguage=TypeScript', '-v', 'false', '-l', 'false', '--lib', generated, '-o', generated];
    const { stdout, stderr } = await runTool('antlr-ng/dist/cli/runner.js', [...options, file], source);
    // The generator also ends with status 0 after an error, so any output counts as a failure.
    const complaints = `${stdout}${stderr}`.trim();
    if (complaints) throw new Error(`${basename(source)}/${file} can't be built:\n${complaints}`);
  }
};

const compile = async ({ generated, compiled }: { readonly generated: string; readonly compiled: string }) => {
  const settings = {
    compilerOptions: {
      target: 'es2024',
      module: 'nodenext',
      lib: ['es2024'],
      types: [],
      skipLibCheck: true,
      noCheck: true,
      declaration: true,
      rewriteRelativeImportExtensions: true,
      rootDir: generated,
      outDir: compiled,
    },
    include: ['*.ts'],
  };
  const settingsFile = join(generated, 'tsconfig.json');
  writeFileSync(settingsFile, JSON.stringify(settings));
  try {
    await runTool('typescript/bin/tsc', ['-p', settingsFile]);
  } catch (error) {
    throw new Error(`The parser in ${generated} doesn't compile:\n${(error as { stdout?: string }).stdout ?? error}`);
  }
};
