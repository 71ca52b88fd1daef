/** Where each screen's code is, by the name that the routes know it by. A new screen is one line here. */
export const screens = {
  AddTeam: async () => (await import('../screens/roster/team-forms')).AddTeam,
  EditTeam: async () => (await import('../screens/roster/team-forms')).EditTeam,
  DownloadApps: async () => (await import('../screens/signin/download-apps')).DownloadApps,
  Feedback: async () => (await import('../screens/signin/feedback')).Feedback,
  FinalizeNumber: async () => (await import('../screens/signin/finalize-number')).FinalizeNumber,
  Login: async () => (await import('../screens/signin/login')).Login,
  NewCoachSetupContainer: async () => (await import('../screens/onboarding/new-coach-setup')).NewCoachSetupContainer,
  PinCheck: async () => (await import('../screens/signin/pin-check')).PinCheck,
  ResetPassword: async () => (await import('../screens/signin/reset-password')).ResetPassword,
  VerifyNumber: async () => (await import('../screens/signin/verify-number')).VerifyNumber,
  WelcomePage: async () => (await import('../screens/signin/welcome')).WelcomePage,
};
