import { expect, test } from 'vitest';
import { mongoDbTarget as target } from '../../config/builtInTargets.ts';
import { createTextFile } from '../reading/sourceFile.ts';
import { readFiles } from './readFiles.ts';

const texts: Readonly<Record<string, string>> = {
  'post.js': "model('Post', new Schema({ by: { type: ObjectId, ref: 'User' } }))",
  'user.js': "model('User', new Schema({}))",
};

test('nobody is told of an entity that a later file of the import brings', async () => {
  const countWarnings = async (...paths: readonly string[]) => {
    const files = paths.map((path) => ({ path, format: 'mongoose' }) as const);
    const model = { id: 'model', appTarget: 'MONGODB', modelName: '', definitions: { id: 'block', properties: [] } };
    const openFile = async (path: string) => createTextFile(path, texts[path] ?? '');
    const outcomes = await readFiles(
      { files, target, model, options: {} },
      { openFile, report: () => {}, ask: async () => true },
    );
    return outcomes.map((outcome) => 'result' in outcome && outcome.result.warnings?.length);
  };
  expect(await countWarnings('post.js')).toEqual([1]);
  expect(await countWarnings('post.js', 'user.js')).toEqual([0, 0]);
});
