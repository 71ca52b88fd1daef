/*
 * Shows the signed-in coach a form with name and phone number to change, and with the email
 * address and organisation to read only. EditProfile waits for the user and then hands it to
 * Profile, which keeps the typed values and sends them together on submit. The password reset is
 * separate from the form's submit: it has a button of its own and saves none of the typed values.
 */
import TextField from '@mui/material/TextField';
import { observer } from 'mobx-react-lite';
import { masterController } from '../../frame/master-controller';
import { router, unlessLeft } from '../../frame/navigation';
import { useSubscriptions } from '../../frame/subscriptions';
import { Coach } from '../../model/coaches/coach.client';
import { Org } from '../../model/coaches/org.client';
import { whereMailIs } from '../../model/messages/support.client';
import type { UserDoc } from '../../model/people/roster';
import { reasonOf } from '../../platform/failure';
import { BusyButton } from '../../ui/busy-button';
import { useFollowing } from '../../ui/kit/following';
import { FormPage, WholeRow } from '../../ui/kit/form-page';
import { save } from '../../ui/kit/saving';
import { LoadingIndicator } from '../../ui/loading-indicator';
import { notify } from '../../ui/notice';
import { PhoneNumberField } from '../../ui/phone-number-field';

/** What the signed-in coach says of itself. */
export const EditProfile = observer(function EditProfile() {
  useSubscriptions(['getMyOrg']);
  const { user } = masterController;
  return user ? <Profile user={user} /> : <LoadingIndicator />;
});

/**
 * Kept apart from EditProfile so that its hooks run only once there is a user: the fields then
 * start from stored values and not from blanks.
 */
const Profile = observer(function Profile({ user }: { user: UserDoc }) {
  // Takes the first organisation found. Until the subscription made in EditProfile has brought
  // one, org is undefined and both organisation fields show empty text.
  const [org] = Org.getMyOrg(user._id);
  const [firstName, setFirstName] = useFollowing(user.profile?.firstName ?? '');
  const [lastName, setLastName] = useFollowing(user.profile?.lastName ?? '');
  const [phone, setPhone] = useFollowing(user.profile?.phone ?? '');

  const resetPassword = async () => {
    try {
      await Coach.sendResetPasswordEmail();
      const where = await whereMailIs();
      const sent = 'An email has been sent with instructions';
      // With a place to name, the text is longer and stays for 10 seconds instead of 4. An example
      // is "An email has been sent with instructions. No mail server is set up: you find it in the
      // outbox."
      notify(where ? `${sent}. ${where}` : sent, { duration: where ? 10_000 : 4000 });
    } catch (error) {
      console.error(error);
      notify(reasonOf(error, 'The email could not be sent. Please try again.'));
    }
  };

  // All three typed values go along, changed or not, and orgId is passed back just as the user
  // record holds it. The move to the start page is handed to save as its second step, wrapped by
  // unlessLeft before the saving begins.
  const submit = () =>
    save(
      () => Coach.updateProfile({ firstName, lastName, phone, orgId: user.profile?.orgId }),
      unlessLeft(() => router.go('/')),
      'The profile could not be saved. Please try again.',
    );

  return (
    <FormPage button="Save Profile" onSubmit={submit}>
      <WholeRow>
        <h2 className="form-card__heading">Coach Profile</h2>
      </WholeRow>
      <TextField
        label="First Name"
        autoComplete="given-name"
        value={firstName}
        onChange={({ target }) => setFirstName(target.value)}
      />
      <TextField
        label="Last Name"
        autoComplete="family-name"
        value={lastName}
        onChange={({ target }) => setLastName(target.value)}
      />
      <PhoneNumberField
        label="Phone Number"
        initialValue={phone}
        stored={user.profile?.phone ?? ''}
        onChange={(_, digits) => setPhone(digits)}
      />
      <WholeRow>
        <BusyButton variant="outlined" run={resetPassword}>
          Reset Password
        </BusyButton>
      </WholeRow>
      <WholeRow>
        <TextField label="Email Address (on record)" disabled value={user.emails?.[0]?.address ?? ''} />
      </WholeRow>
      <WholeRow>
        <h2 className="form-card__heading">Organization Profile</h2>
      </WholeRow>
      <TextField label="Full Name" disabled value={org?.name ?? ''} />
      <TextField label="Short Name" disabled value={org?.shortName ?? ''} />
    </FormPage>
  );
});
