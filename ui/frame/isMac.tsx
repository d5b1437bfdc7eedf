/**
 * Read once, when the module loads, so `navigator` must exist by then.
 */
export const isMac = navigator.platform.startsWith('Mac');
