/*
 * Puts the features of the window into one ordered list and registers them as soon as the module
 * is loaded. `startPage` imports the same list, and calls the optional `start` of its entries in
 * this order, once the host, the store and the packages are there. So a feature has two moments:
 * what it declares is known from loading on, while work that needs a host or a store has to wait
 * for `start`. The first entry stands for the shell itself: its `modelView` is the id under which
 * `screens.tsx` gives the icon, the tooltip and the view.
 */
import { apiFeature } from '../api/feature.ts';
import { browserFeature } from '../browser/feature.ts';
import { cloudsFeature } from '../clouds/feature.ts';
import { comparingFeature } from '../comparing/feature.ts';
import { connectionsFeature } from '../connections/feature.ts';
import { denormalizationFeature } from '../denormalization/feature.ts';
import { diagramFeature } from '../diagram/feature.ts';
import { dictionaryFeature } from '../dictionary/feature.ts';
import { discoveryFeature } from '../discovery/feature.ts';
import { documentsFeature } from '../documents/feature.ts';
import { editingFeature } from '../editing/feature.ts';
import { externalFeature } from '../external/feature.ts';
import { isModelOpen } from '../frame/activity.ts';
import { registerFeatures, type Feature } from '../frame/feature.ts';
import { gitFeature } from '../git/feature.ts';
import { healthFeature } from '../health/feature.ts';
import { helpFeature } from '../help/feature.ts';
import { importingFeature } from '../importing/feature.ts';
import { instancesFeature } from '../instances/feature.ts';
import { lifecycleFeature } from '../lifecycle/feature.ts';
import { namingFeature } from '../naming/feature.ts';
import { obfuscationFeature } from '../obfuscation/feature.ts';
import { optionsFeature } from '../options/feature.ts';
import { overviewFeature } from '../overview/feature.ts';
import { pluginsFeature } from '../plugins/feature.ts';
import { polyglotFeature } from '../polyglot/feature.ts';
import { previewFeature } from '../preview/feature.ts';
import { printingFeature } from '../printing/feature.ts';
import { propertiesFeature } from '../properties/feature.ts';
import { providersFeature } from '../providers/feature.ts';
import { remoteFeature } from '../remote/feature.ts';
import { scriptsFeature } from '../scripts/feature.ts';
import { validationFeature } from '../validation/feature.ts';
import { verificationFeature } from '../verification/feature.ts';
import { welcomeFeature } from '../welcome/feature.ts';
import { workbooksFeature } from '../workbooks/feature.ts';
import { windowCommands } from './windowCommands.ts';

/** All that a person can do in a window. Entries in one slot of a menu, and on one hook, stand in this order. */
export const features: readonly Feature[] = [
  { commands: windowCommands, activities: [{ id: 'modelView', order: 10, isOffered: isModelOpen }] },
  lifecycleFeature,
  editingFeature,
  welcomeFeature,
  browserFeature,
  propertiesFeature,
  diagramFeature,
  importingFeature,
  connectionsFeature,
  instancesFeature,
  cloudsFeature,
  externalFeature,
  polyglotFeature,
  previewFeature,
  scriptsFeature,
  documentsFeature,
  workbooksFeature,
  dictionaryFeature,
  apiFeature,
  comparingFeature,
  printingFeature,
  discoveryFeature,
  denormalizationFeature,
  namingFeature,
  validationFeature,
  verificationFeature,
  providersFeature,
  gitFeature,
  remoteFeature,
  pluginsFeature,
  obfuscationFeature,
  optionsFeature,
  healthFeature,
  overviewFeature,
  helpFeature,
];

// Runs on import, and so before `startPage` creates a store. A feature that is missing from the
// list is neither registered here nor started there. Whoever moves an entry changes the order of
// the `start` calls too.
registerFeatures(features);
