/*
 * Lists what git adds to the window: one activity with its page and badge, and dialogs, each
 * definition paired with the component that draws it.
 */
import { lazy } from 'react';
import branchIcon from 'lucide-static/icons/git-branch.svg?raw';
import { dialogView } from '../frame/dialogs/dialogViews.tsx';
import type { Screens } from '../frame/registerScreens.tsx';
import { removeBranchModal } from './branches.ts';
import { AuthModal } from './credentials/AuthModal.tsx';
import { authModal } from './credentials/credentials.ts';
import { detailsDialog } from './pullRequests/detailsDialog.ts';
import { DetailsModal } from './pullRequests/DetailsModal.tsx';
import { newRemoteDialog } from './newRemote/addRemote.ts';
import { NewRemoteModal } from './newRemote/NewRemoteModal.tsx';
import { RepositoryBadge } from './RepositoryBadge.tsx';
import { RemoveBranchModal } from './RemoveBranchModal.tsx';

/**
 * `lazy` loads the page when it is first rendered, and needs a default export in
 * `RepositoryPage.tsx`. The badge and the dialogs are imported along with this module.
 */
export const screens: Screens = {
  activities: [
    {
      id: 'gitContext',
      icon: { drawing: branchIcon },
      tooltip: 'ACTIVITY_BAR_GIT_CONTEXT_TOOLTIP',
      Badge: RepositoryBadge,
      View: lazy(() => import('./RepositoryPage.tsx')),
    },
  ],
  dialogs: [
    dialogView(authModal, AuthModal),
    dialogView(removeBranchModal, RemoveBranchModal),
    dialogView(detailsDialog, DetailsModal),
    dialogView(newRemoteDialog, NewRemoteModal),
  ],
};
