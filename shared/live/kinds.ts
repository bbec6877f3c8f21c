/** What the projector can show. */
export const PRESENTATION_SURFACE_IDS = [
  'blank',
  'timer',
  'now-next',
  'rotation-board',
  'groups',
  'job-board',
  'picker',
] as const;
export type PresentationSurfaceId = (typeof PRESENTATION_SURFACE_IDS)[number];
