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

/** All events that the projector's page can receive. */
export const PRESENTATION_EVENTS = Object.freeze({ render: 'presentation:render' } as const);
export const ALL_PRESENTATION_EVENTS: readonly string[] = Object.values(PRESENTATION_EVENTS);
