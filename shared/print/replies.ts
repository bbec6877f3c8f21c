/** What main answers on this feature's channels. Listing a channel here is what takes it off the list of those still to come. */
// biome-ignore lint/suspicious/noEmptyInterface: filled by the feature
export interface PrintReplies {}
