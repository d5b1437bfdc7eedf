/*
 * Types the 'apiModel' dialog: it takes an API target and answers with ApiChoices.
 */
import { defineDialog } from '../frame/dialogs/dialogs.ts';
import type { ApiChoices } from './generateApi.ts';

export const apiModelDialog = defineDialog<Pick<ApiChoices, 'apiTarget'>, ApiChoices>('apiModel');
