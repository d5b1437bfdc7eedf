import { checkFeature, type FeatureOwner } from '../../config/features/features.ts';
import type { SourceFile } from '../reading/sourceFile.ts';
import type { ImportFormat } from './formats.ts';

const schemaFormats: readonly ImportFormat[] = ['json', 'yaml', 'xsd'];

/** Menu entry and ending tell the format, but for targets whose schemas are known by how they begin. */
export const findFormat = async (target: FeatureOwner, file: SourceFile, told: ImportFormat): Promise<ImportFormat> => {
  if (!schemaFormats.includes(told) || !checkFeature(target, 'enableReverseEngineeringDetectionSchemaByContent'))
    return told;

  for await (const piece of file.readPieces()) {
    const [first] = piece.trimStart();
    if (first === '<') return 'xsd';
    // YAML may begin as JSON does, and JSON with a comment.
    if (first && '{[/'.includes(first)) return told === 'yaml' ? 'yaml' : 'json';
    if (first) return 'yaml';
  }
  return told;
};
