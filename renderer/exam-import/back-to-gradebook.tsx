export const BackToGradebook = ({ onPress }: { onPress: () => Promise<void> }) => (
  <button type="button" className="btn" onClick={() => void onPress()}>
    Back to the gradebook
  </button>
);
