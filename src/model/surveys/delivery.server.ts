/**
 * Where a survey's recurring deliveries are brought in line with its settings: every write of a survey calls this
 * afterwards. There are no recurring deliveries yet.
 */
export async function resetJobsAfterUpdate(_surveyId: string): Promise<void> {}
