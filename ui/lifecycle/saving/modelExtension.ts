import { getFileName } from '../../../common/fileName.ts';
import type { OptionsState } from '../../store/options.ts';

/** What the names of new files end in, without the dot. */
export const getModelExtension = ({ general }: OptionsState): string =>
  general.enableQuorvelanExtensionSuffix ? 'qzv.json' : 'json';

/** "orders v1.2" has no suffix yet, though there is a dot in it. */
export const addModelExtension = (path: string, options: OptionsState): string =>
  /\.json$/i.test(path) ? path : `${path}.${getModelExtension(options)}`;

/** What a model is called that nobody named: "shop" in "shop.qzv.json". */
export const getModelNameOfFile = (path: string): string => getFileName(path).replace(/(\.qzv)?\.json$/i, '');
