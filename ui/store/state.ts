/**
 * The whole state of a window. Each slice adds its own member, in the file that owns it:
 *
 *     declare module '../store/state.ts' {
 *       interface WindowState {
 *         readonly toast: ToastState;
 *       }
 *     }
 *     export const toast = createSlice('toast', noToast, { toastHidden: … });
 */
// oxlint-disable-next-line typescript/no-empty-object-type -- filled by declaration merging
export interface WindowState {}
