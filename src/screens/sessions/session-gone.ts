/** Another coach has deleted it meanwhile. */
export const sessionIsGone = "This session doesn't exist any more.";
