/*
 * Turns the answer of the health check into data that the page can draw, with the texts already
 * looked up. `getFileAccessStatus` looks at the folder of the models alone,
 * `getLocalStorageStatus` at the settings, the custom properties and the disk. The latter lists
 * the features with the folder that each depends on, sorts them into saved and lost ones, and
 * takes both the status and the footer from a single hint.
 */
import type { FolderHealth, Health } from '../../common/channels/support.ts';
import { helpPage } from '../../config/texts/addresses.ts';
import { getText, type TextKey } from '../../config/texts/getText.ts';

type Status = 'ok' | 'warning';

/** One thing that the health check looks at. */
export interface StatusBlock {
  readonly title: string;
  readonly status: Status;
  /**
   * Missing where a block can't be on or off, as for the local storage.
   */
  readonly isOn?: boolean;
  readonly usage?: { readonly title: string; readonly percentage: number };
  /**
   * Makes the page offer the button that clears the settings.
   */
  readonly canBeCleared?: boolean;
  readonly groups: readonly SettingGroup[];
  /** Formatted text. */
  readonly footer: string;
}

export interface SettingGroup {
  readonly title: string;
  readonly status: Status;
  readonly lines: readonly SettingLine[];
}

interface SettingLine {
  readonly text: string;
  /** The folder that it speaks of. */
  readonly path?: string;
  readonly helpLink?: string;
}

export const getFileAccessStatus = ({ models: { path, isWritable } }: Health): StatusBlock => {
  const status = isWritable ? 'ok' : 'warning';
  const saving = isWritable ? 'OPTIMAL_SAVING_MODEL' : 'DEGRADED_SAVING_MODEL';
  return {
    title: getText('HEALTH_CHECK_FILE_ACCESS_HEADER'),
    status,
    isOn: isWritable,
    groups: [
      {
        title: getText(
          isWritable ? 'HEALTH_CHECK_FILE_ACCESS_OPTIMAL_TITLE' : 'HEALTH_CHECK_FILE_ACCESS_DEGRADED_TITLE',
        ),
        status,
        lines: [
          { text: getText(`HEALTH_CHECK_FILE_ACCESS_${saving}`), path },
          { text: getText('HEALTH_CHECK_FILE_ACCESS_OPTIMAL_RECENT_MODELS') },
        ],
      },
    ],
    footer: getText(
      isWritable ? 'HEALTH_CHECK_FILE_ACCESS_OPTIMAL_STATUS' : 'HEALTH_CHECK_FILE_ACCESS_DEGRADED_STATUS',
    ),
  };
};

/** From here on, a disk counts as full. */
const fullPercentage = 90;

export const getLocalStorageStatus = (health: Health): StatusBlock => {
  const { usedPercentage: percentage } = health;
  const features = listFeatures(health);
  // Keeps the writable features for 'ok' and the others for 'warning', so each feature lands in
  // exactly one of the two groups.
  const groupOf = (title: TextKey, status: Status): SettingGroup => ({
    title: getText(title),
    status,
    lines: features.filter(({ isWritable }) => isWritable === (status === 'ok')),
  });
  // A group without lines is removed, or its title would stand above an empty list.
  const groups = [
    groupOf('HEALTH_CHECK__LOCAL_STORAGE_SAVED_SETTINGS', 'ok'),
    groupOf('HEALTH_CHECK__LOCAL_STORAGE_LOST_SETTINGS', 'warning'),
  ].filter(({ lines }) => lines.length > 0);
  // A folder that can't be written to comes before a full disk: at 95 percent with such a folder,
  // the footer speaks of unsaved settings. When all are writable, 90 gives the text about the full
  // disk, while 89 gives false, which below leads to 'ok' and the ordinary footer.
  const hint = features.some(({ isWritable }) => !isWritable)
    ? 'HEALTH_CHECK__LOCAL_STORAGE_FOOTER_UNSAVED_SETTINGS'
    : percentage >= fullPercentage && 'HEALTH_CHECK__LOCAL_STORAGE_FOOTER_MEMORY_OVERFLOW';
  // A negative percentage says that the usage isn't known. With -1, the title says so, the bar
  // stands at 0 and clearing isn't offered, but the status isn't a warning for that reason, as -1
  // is below `fullPercentage`.
  const isKnown = percentage >= 0;

  return {
    title: getText('HEALTH_CHECK__LOCAL_STORAGE_HEADER'),
    status: hint ? 'warning' : 'ok',
    usage: {
      title: isKnown
        ? getText('HEALTH_CHECK__LOCAL_STORAGE_MEMORY_PERCENTAGE_USED', { percentage })
        : getText('HEALTH_CHECK__LOCAL_STORAGE_NO_USAGE_INFORMATION'),
      percentage: Math.max(0, percentage),
    },
    canBeCleared: isKnown,
    groups,
    footer: getText(hint || 'HEALTH_CHECK__LOCAL_STORAGE_FOOTER'),
  };
};

/** What each target has for itself lies with its custom properties. */
const listFeatures = ({ settings, customProperties }: Health): readonly (SettingLine & FolderHealth)[] => [
  { ...settings, text: getText('HEALTH_CHECK__LOCAL_STORAGE_APPLICATION_SETTINGS') },
  {
    ...customProperties,
    text: getText('HEALTH_CHECK__LOCAL_STORAGE_NAMING_CONVENTIONS'),
    helpLink: helpPage('naming-conventions'),
  },
  {
    ...customProperties,
    text: getText('HEALTH_CHECK__LOCAL_STORAGE_CUSTOM_PROPERTIES'),
    helpLink: helpPage('custom-properties'),
  },
  { ...customProperties, text: getText('HEALTH_CHECK__LOCAL_STORAGE_EXCEL_OPTIONS') },
];
