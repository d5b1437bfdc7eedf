import { checkFeature, type FeatureOwner } from '../../config/features/features.ts';
import type { SourceFile } from '../reading/sourceFile.ts';
import type { ImportFormat } from './formats.ts';

const schemaFormats: readonly ImportFormat[] = ['json', 'yaml', 'xsd'];

/**
 * The menu entry and the extension tell the format, except for targets whose schemas are recognized by their first
 * characters.
 */
export const findFormat = async (
  target: FeatureOwner,
  file: SourceFile,
  chosen: ImportFormat,
): Promise<ImportFormat> => {
  if (!schemaFormats.includes(chosen) || !checkFeature(target, 'enableReverseEngineeringDetectionSchemaByContent'))
    return chosen;

  for await (const piece of file.readPieces()) {
    const [first] = piece.trimStart();
    if (first === '<') return 'xsd';
    // YAML may begin as JSON does, and JSON with a comment.
    if (first && '{[/'.includes(first)) return chosen === 'yaml' ? 'yaml' : 'json';
    if (first) return 'yaml';
  }
  return chosen;
};
