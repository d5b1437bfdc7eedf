import type { ComponentType } from 'react';
import type { TextKey } from '../../config/texts/getText.ts';
import type { IconName } from '../look/Icon.tsx';
import type { Activity } from './activity.ts';
import type { CommandId } from './commands/commandId.ts';
import { registerDialog, type DialogView } from './dialogs/dialogViews.tsx';
import { registerPage, registerPlace, type Page, type Place } from './places.tsx';

/**
 * What a feature draws. The page finds the `screens.tsx` of every folder by itself. A large view is loaded at first use
 * when it is given as React's `lazy(…)`.
 */
export interface Screens {
  readonly dialogs?: readonly DialogView[];
  readonly pages?: readonly Page[];
  readonly places?: Readonly<Partial<Record<Place, ComponentType>>>;
  readonly activities?: readonly ActivityView[];
  readonly welcomeTasks?: readonly WelcomeTask[];
}

export interface ActivityView {
  readonly id: Activity;
  readonly icon: IconName;
  readonly tooltip: TextKey;
  /** Whether the screen is about the application, and not about models. */
  readonly isAtBottom?: true;
  /** What waits there, on the corner of its button. */
  readonly Badge?: ComponentType;
  readonly View: ComponentType;
}

/** A way to begin, on the welcome page. */
export interface WelcomeTask {
  readonly command: CommandId;
  /** Lower ones stand first. */
  readonly order: number;
  readonly icon: IconName;
  readonly title: TextKey;
  readonly description: TextKey;
  /**
   * Why the open model's target doesn't have this task. The task is then shown as disabled, where its menu entry would
   * be gone.
   */
  readonly whyNot?: TextKey;
}

const activityViews = new Map<Activity, ActivityView>();
const tasks: WelcomeTask[] = [];

export const registerScreens = ({
  dialogs = [],
  pages = [],
  places = {},
  activities = [],
  welcomeTasks = [],
}: Screens): void => {
  dialogs.forEach(registerDialog);
  pages.forEach(registerPage);
  for (const [place, View] of Object.entries(places)) registerPlace(place as Place, View);
  for (const view of activities) {
    if (activityViews.has(view.id)) throw new Error(`Two features draw the activity "${view.id}"`);
    activityViews.set(view.id, view);
  }
  tasks.push(...welcomeTasks);
  tasks.sort((left, right) => left.order - right.order);
};

export const findActivityView = (id: Activity): ActivityView | undefined => activityViews.get(id);

export const getWelcomeTasks = (): readonly WelcomeTask[] => tasks;
